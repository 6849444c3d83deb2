/*
 * Answers Aliyun DNS requests from the shared zone, so that a client can be tested against signed
 * calls. `read` turns the form body into an operation, its parameters and a verdict on the
 * signature; the operation then works on the zone, and `success` or `refusal` wraps what comes of
 * it. Record ids and line names are translated on the way in and out, while the zone keeps its own
 * small numbers and Chinese names.
 */
import { createHmac, randomUUID } from 'node:crypto';
import { domainToUnicode } from 'node:url';
import { isDeepStrictEqual } from 'node:util';
import { lineCodes, pageOf, type Operation, type Provider } from './provider';
import { DUPLICATE, Refused, type Zone, type ZoneRecord } from './zone';

type Parameters = Record<string, string | undefined>;

const KEYS = { accessKeyId: 'LTAIstandin', accessKeySecret: 'aliyun-secret' };

const OPERATIONS: Record<string, Operation> = {
  DescribeDomains: 'domains',
  DescribeDomainRecords: 'list',
  AddDomainRecord: 'create',
  UpdateDomainRecord: 'modify',
  DeleteDomainRecord: 'delete',
};
const COMMON_PARAMETER = /^(Action|Format|Version|Timestamp|AccessKeyId|Signature.*)$/;

const lines = lineCodes({
  默认: 'default',
  电信: 'telecom',
  联通: 'unicom',
  移动: 'mobile',
  境外: 'oversea',
});

/** As long as Aliyun's own ids, so that neighbours fall together when they are taken for numbers. */
const FIRST_ID = 2074753647748672513n;
export const aliyunRecordId = ({ id }: ZoneRecord) => String(FIRST_ID + BigInt(id));
/**
 * Undoes `aliyunRecordId`: 2074753647748672516 gives 3. The subtraction stays in BigInt because a
 * double cannot hold ids of this size exactly. A missing id counts as 0 and gives a negative
 * number, which no record has, so `find` refuses it.
 */
const zoneId = (recordId = '0') => Number(BigInt(recordId) - FIRST_ID);

/** The body is in the order that the signature asks for, with the signature last. */
function isSigned(body: string, { AccessKeyId, Signature }: Parameters): boolean {
  // Works on the raw body, since encoding the parsed parameters again could spell them differently
  // and change the digest. The pattern removes the signature only at the very end.
  const signed = `POST&%2F&${encodeURIComponent(body.replace(/&Signature=[^&]*$/, ''))}`;
  const signature = createHmac('sha1', `${KEYS.accessKeySecret}&`).update(signed).digest('base64');
  return AccessKeyId === KEYS.accessKeyId && Signature === signature;
}

const domainOf = (zone: Zone, { DomainName }: Parameters) => zone.listedAs(DomainName!);

const listed = (record: ZoneRecord) => ({
  RecordId: aliyunRecordId(record),
  RR: record.host,
  Type: record.type,
  Line: lines.codeOf(record.line),
  Value: record.value,
  TTL: record.ttl,
  Priority: record.priority,
  Weight: record.weight,
  Status: record.paused ? 'DISABLE' : 'ENABLE',
  Remark: record.remark || undefined,
  Locked: false,
  UpdateTimestamp: record.updatedAt,
});

/** The most that one reply holds. */
const PAGE_MAX = 100;

/**
 * An absent `Priority` becomes an explicit undefined, which clears the stored one when `modify`
 * spreads these fields over the record. Weight, remark and pause are not named here and so survive
 * a change.
 */
const fieldsOf = ({ RR, Type, Line, Value, TTL, Priority }: Parameters) => ({
  host: RR!,
  type: Type!,
  line: lines.nameOf(Line!),
  value: Value!,
  ttl: Number(TTL ?? 600),
  priority: Priority ? Number(Priority) : undefined,
});

export const aliyun: Provider<Parameters> = {
  credential: { type: 'aliyun-key', config: KEYS },
  read(_request, body) {
    const all = Object.fromEntries(new URLSearchParams(body));
    return {
      operation: OPERATIONS[all.Action!]!,
      parameters: Object.fromEntries(Object.entries(all).filter(([name]) => !COMMON_PARAMETER.test(name))),
      authentic: isSigned(body, all),
    };
  },
  operations: {
    domains(zone, { PageNumber, PageSize }) {
      const domains = zone.domains.map((domain, index) => ({
        DomainId: `d-${index + 1}`,
        DomainName: domainToUnicode(domain),
      }));
      const shown = pageOf(domains, PageNumber, Math.min(Number(PageSize), PAGE_MAX));
      return { TotalCount: domains.length, Domains: { Domain: shown } };
    },
    list(zone, parameters) {
      const { RRKeyWord = '', Type, PageNumber, PageSize } = parameters;
      // `RRKeyWord` matches anywhere in the host, so "w" finds "www"; an absent `Type` is compared
      // with the record's own and lets each one through.
      const found = zone
        .recordsOf(domainOf(zone, parameters))
        .filter(({ host, type }) => host.includes(RRKeyWord) && type === (Type ?? type));
      return {
        TotalCount: found.length,
        PageSize: Number(PageSize),
        DomainRecords: { Record: pageOf(found, PageNumber, PageSize).map(listed) },
      };
    },
    create: (zone, parameters) => ({
      RecordId: aliyunRecordId(zone.add({ domain: domainOf(zone, parameters), ...fieldsOf(parameters) })),
    }),
    modify(zone, parameters) {
      const record = zone.find(zoneId(parameters.RecordId));
      // The zone's duplicate check skips the record's own id, so an unchanged record has to be
      // caught here, before `change`.
      const fields = fieldsOf(parameters);
      // As at Aliyun, a record stands in its own way when nothing changes.
      if (isDeepStrictEqual({ ...record, ...fields }, record)) throw new Refused(DUPLICATE);
      return { RecordId: aliyunRecordId(zone.change(record, fields)) };
    },
    delete(zone, { RecordId }) {
      // `find` throws for an unknown id before `remove` runs; a record that is not in the list
      // would have index -1, and the splice would take out the last one.
      zone.remove(zone.find(zoneId(RecordId)));
      return { RecordId };
    },
  },
  success: (result) => ({ ...result, RequestId: randomUUID() }),
  refusal: (message) => ({
    status: 400,
    body: {
      ...(message === DUPLICATE
        ? { Code: 'DomainRecordDuplicate', Message: 'The DNS record already exists.' }
        : { Code: 'InvalidParameter', Message: message }),
      RequestId: randomUUID(),
    },
  }),
};
