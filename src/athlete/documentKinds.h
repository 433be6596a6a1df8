#pragma once

// Called at start-up, so that the document store can open settings, libraries and athletes.
void registerAthleteDocumentKinds();
