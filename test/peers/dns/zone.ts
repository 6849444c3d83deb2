import { domainToUnicode } from 'node:url';

export interface ZoneRecord {
  id: number;
  domain: string;
  /** "@" for the domain itself. */
  host: string;
  type: string;
  value: string;
  /** The line's Chinese name; each provider has codes of its own for them. */
  line: string;
  ttl: number;
  priority?: number;
  weight?: number;
  paused: boolean;
  remark: string;
  /** The kind of Rainyun product that the record belongs to. */
  product?: string;
  updatedAt: number;
}

export type RecordFields = Pick<ZoneRecord, 'host' | 'type' | 'value'> & Partial<ZoneRecord>;

/** What a provider refuses with its own kind of error reply. */
export class Refused extends Error {}

export const DUPLICATE = '记录已经存在';
export const UNKNOWN_DOMAIN = '域名不存在';

export type Zone = ReturnType<typeof createZone>;

/**
 * The records that all three providers edit and that resolvers read. `domains` holds ASCII names; a domain's id is its
 * place there, from 1.
 */
export function createZone(domains = ['example.com', 'example.org']) {
  const records: ZoneRecord[] = [];
  let lastId = 0;

  function checked(record: ZoneRecord): ZoneRecord {
    if (!domains.includes(record.domain)) throw new Refused(UNKNOWN_DOMAIN);
    if (!record.value) throw new Refused('缺少记录值');
    if (record.type === 'A' && !/^\d+(\.\d+){3}$/.test(record.value)) throw new Refused('记录的值不正确');
    const same = (['domain', 'host', 'type', 'line', 'value'] as const).reduce(
      (found, field) => found.filter((other) => other[field] === record[field]),
      records,
    );
    if (same.some(({ id }) => id !== record.id)) throw new Refused(DUPLICATE);
    return record;
  }

  function find(id: number, domain?: string): ZoneRecord {
    const record = records.find((other) => other.id === id && other.domain === (domain ?? other.domain));
    if (!record) throw new Refused('记录不存在');
    return record;
  }

  return {
    domains,
    records,
    find,
    /** The domain that Aliyun and DNSPod list by this name. The ASCII form of a Chinese one finds none. */
    listedAs(name: string): string {
      const domain = domains.find((ascii) => domainToUnicode(ascii) === name);
      if (!domain) throw new Refused(UNKNOWN_DOMAIN);
      return domain;
    },
    recordsOf(domain: string): ZoneRecord[] {
      if (!domains.includes(domain)) throw new Refused(UNKNOWN_DOMAIN);
      return records.filter((record) => record.domain === domain);
    },
    /** Into the first domain, unless the fields name another. */
    add(fields: RecordFields): ZoneRecord {
      const defaults = { domain: domains[0]!, line: '默认', ttl: 600, paused: false, remark: '' };
      const record = checked({ ...defaults, updatedAt: Date.now(), ...fields, id: ++lastId });
      records.push(record);
      return record;
    },
    change: (record: ZoneRecord, fields: Partial<ZoneRecord>): ZoneRecord =>
      Object.assign(record, checked({ ...record, ...fields, updatedAt: Date.now() })),
    remove: (record: ZoneRecord) => void records.splice(records.indexOf(record), 1),
    /** What a name server returns for TXT at a full name, with or without its last dot, if it knows the changes until then. */
    txt(name: string, until = Infinity): string[] {
      const wanted = name.replace(/\.$/, '').toLowerCase();
      const nameOf = ({ host, domain }: ZoneRecord) => (host === '@' ? domain : `${host}.${domain}`);
      return records
        .filter(
          (record) => record.type === 'TXT' && !record.paused && nameOf(record).toLowerCase() === wanted,
        )
        .filter(({ updatedAt }) => updatedAt <= until)
        .map(({ value }) => value);
    },
  };
}
