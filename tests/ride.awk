# awk -v day=DAY -f ride.awk: twenty minutes of heart rate on that day of June 2021, as TCX.
BEGIN {
    start = "2021-06-" day "T08:00:00Z"
    print "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Id>" start "</Id>"
    print "<Lap StartTime=\"" start "\"><Track>"
    for (second = 0; second < 1200; ++second)
        printf "<Trackpoint><Time>2021-06-%dT08:%02d:%02dZ</Time><HeartRateBpm><Value>%d</Value>" \
            "</HeartRateBpm></Trackpoint>\n", day, second / 60, second % 60, 100 + second * day % 70
    print "</Track></Lap></Activity></Activities></TrainingCenterDatabase>"
}
