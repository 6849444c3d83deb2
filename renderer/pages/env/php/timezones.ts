/** The offsets are those of standard time. */
const OFFSETS = {
  'Asia/Shanghai': '+8',
  'Asia/Hong_Kong': '+8',
  'Asia/Tokyo': '+9',
  'Asia/Singapore': '+8',
  'Asia/Seoul': '+9',
  'Asia/Bangkok': '+7',
  'Asia/Dubai': '+4',
  'Europe/London': '+0',
  'Europe/Paris': '+1',
  'Europe/Berlin': '+1',
  'America/New_York': '-5',
  'America/Los_Angeles': '-8',
  UTC: '+0',
};

/**
 * The label adds the offset to the zone's name, as in "Asia/Tokyo (UTC+9)". The list keeps the
 * order of the keys above.
 */
export const timezones = Object.entries(OFFSETS).map(([value, offset]) => ({
  value,
  label: `${value} (UTC${offset})`,
}));
