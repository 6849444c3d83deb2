/*
 * Makes up load figures, disks and processes for a machine. Current values are random within a
 * range and differ at every reading. The history combines a daily wave with random noise, so its
 * shape stays while its details change. Disk usage is the same 57.3 percent everywhere, and
 * matches the root partition in the disk list.
 */
import { good, type Family } from './routes';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

const between = (low: number, high: number) => low + Math.random() * (high - low);
const rounded = (value: number) => Math.round(value * 100) / 100;

function point(timestamp: number) {
  // One full wave in 24 hours, counted from midnight UTC: 0 there, 1 at 06:00 and -1 at 18:00. CPU
  // usage is therefore 54 to 66 at the top and 14 to 26 at the bottom.
  const day = Math.sin((timestamp / HOUR / 24) * 2 * Math.PI);
  return {
    timestamp,
    cpu_usage: rounded(40 + 20 * day + between(-6, 6)),
    memory_usage: rounded(58 + 6 * day + between(-1, 1)),
    upload_mbps: rounded(between(1, 12)),
    download_mbps: rounded(between(8, 60)),
    disk_usage: 57.3,
  };
}

const PROGRAMS = [
  { name: 'nginx', cmd: 'nginx: worker process', uid: 'www-data' },
  { name: 'mysqld', cmd: '/usr/sbin/mysqld --datadir=/var/lib/mysql', uid: 'mysql' },
  { name: 'sshd', cmd: 'sshd: /usr/sbin/sshd -D [listener]', uid: 'root' },
  { name: 'java', cmd: 'java -Xmx2g -jar /srv/orders/orders-service-4.12.0.jar --port=8080', uid: 'app' },
];

/**
 * Repeats the four programs in turn, so 140 processes hold 35 of each. The first has pid 1 and
 * parent 0, as index 0 short-circuits; all others have parent 1.
 */
export const processes = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    ...PROGRAMS[index % PROGRAMS.length],
    pid: index + 1,
    ppid: index && 1,
    cpu: rounded(between(0, 8)),
    memory: rounded(between(0, 3)),
  }));

/** What the machine uses, now and in the last days, and what runs on it. */
export const resources: Family = ({ answer }) => {
  // The collection time is in seconds, unlike the timestamps of the history, which are in
  // milliseconds.
  answer('GET /system', () =>
    good({
      api_version: 3,
      cpu: rounded(between(10, 70)),
      memory: rounded(between(40, 60)),
      disk: 57.3,
      upload_mbps: rounded(between(0, 4)),
      download_mbps: rounded(between(0, 20)),
      collect_ok: true,
      collected_at: Math.floor(Date.now() / 1000),
    }),
  );

  answer('GET /monitor', ({ query }) => {
    // The offset counts days back from today's local midnight, so 2 starts 48 hours before it.
    // Without one, Number(null) is 0 and the day is today.
    const midnight = new Date().setHours(0, 0, 0, 0) - Number(query.get('day_offset')) * 24 * HOUR;
    // Either the 60 minutes of one hour or the 24 hours of the day. Times still to come are
    // dropped further down, so at 10:30 today's hourly view has 11 points, from 00:00 to 10:00.
    const times =
      query.get('granularity') === 'minute'
        ? Array.from(
            { length: 60 },
            (_, index) => midnight + Number(query.get('hour')) * HOUR + index * MINUTE,
          )
        : Array.from({ length: 24 }, (_, index) => midnight + index * HOUR);
    // Returned without the usual wrapper, so it carries its own success flag. The summary is fixed
    // and isn't computed from the points, so it is the same for every day and granularity.
    return {
      success: true,
      api_version: 2,
      monthly_traffic: { upload: 48_213, download: 1_310_720 },
      device_info: {
        CPUModel: 'AMD EPYC 7B13 64-Core Processor',
        Cores: 8,
        MemorySizeMB: 15_988,
        DiskSizeMB: 204_800,
      },
      points: times.filter((time) => time <= Date.now()).map(point),
      summary: {
        cpu: { avg: 41.2, min: 14.8, max: 66.1, peakTime: '18:00', stdDev: 14.3 },
        memory: { avg: 58.4, min: 51.2, max: 64.9, peakTime: '18:00', stdDev: 4.2 },
        upload: { avg: 6.4, max: 11.9, peakTime: '21:00' },
        download: { avg: 33.8, max: 59.7, peakTime: '20:00' },
        disk: { avg: 57.3, min: 57.3, max: 57.3, stdDev: 0 },
      },
    };
  });

  // The percentages fit the sizes: 29,338 of 51,200 is 57.3 percent and 140,390 of 153,600 is 91.4
  // percent. Change them together.
  answer('GET /system/disks', () =>
    good({
      disks: [
        {
          mountpoint: '/',
          device: '/dev/vda1',
          fstype: 'ext4',
          used_percent: 57.3,
          used_mb: 29_338,
          total_mb: 51_200,
        },
        {
          mountpoint: '/data',
          device: '/dev/vdb1',
          fstype: 'xfs',
          used_percent: 91.4,
          used_mb: 140_390,
          total_mb: 153_600,
        },
      ],
    }),
  );

  answer('GET /processes', () => good({ processes: processes(140) }));
};
