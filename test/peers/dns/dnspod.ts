/*
 * Plays DNSPod's side of the API over the shared zone, with Tencent's signing and reply envelope
 * taken from the common helpers. The action comes from a header and the parameters from a JSON
 * body; each operation finds the domain by its Unicode name before it touches records. Failures
 * travel as `Refused` messages, which `refusal` matches to error codes.
 */
import { domainToUnicode } from 'node:url';
import type * as Models from 'tencentcloud-sdk-nodejs-dnspod/tencentcloud/services/dnspod/v20210323/dnspod_models';
import { isSigned, TENCENT_CREDENTIAL, tencentRefusal, tencentSuccess } from '../tencent';
import type { Operation, Provider } from './provider';
import { Refused, UNKNOWN_DOMAIN, type ZoneRecord } from './zone';

type Parameters = Models.DescribeRecordListRequest & Models.ModifyRecordRequest;

const OPERATIONS: Record<string, Operation> = {
  DescribeDomainList: 'domains',
  DescribeRecordList: 'list',
  CreateRecord: 'create',
  ModifyRecord: 'modify',
  DeleteRecord: 'delete',
};

/** The most that one reply holds. */
const DOMAIN_MAX = 3000;
const NO_DOMAINS = '当前帐号中没有域名，请添加域名后再试。';
/**
 * Keyed by the message of the refusal, so a changed text in the zone must stay the same constant
 * here. Other messages have no entry and pass undefined to `tencentRefusal`.
 */
const CODES: Record<string, string> = {
  [NO_DOMAINS]: 'ResourceNotFound.NoDataOfDomain',
  [UNKNOWN_DOMAIN]: 'InvalidParameterValue.DomainNotExists',
};

/**
 * `Weight` is null rather than undefined because JSON drops undefined fields but keeps null. The
 * Swedish locale writes dates as year-month-day with a 24-hour time, so midnight UTC reads
 * 08:00:00 in Shanghai.
 */
const listed = (record: ZoneRecord): Models.RecordListItem => ({
  RecordId: record.id,
  Name: record.host,
  Type: record.type,
  Line: record.line,
  LineId: '0',
  Value: record.value,
  TTL: record.ttl,
  MX: record.priority ?? 0,
  Weight: record.weight ?? null!,
  Status: record.paused ? 'DISABLE' : 'ENABLE',
  Remark: record.remark,
  UpdatedOn: new Date(record.updatedAt).toLocaleString('sv', { timeZone: 'Asia/Shanghai' }),
});

/** As at DNSPod, what a change leaves out goes back to its default; only the remark stays. */
const fieldsOf = (parameters: Parameters) => ({
  host: parameters.SubDomain || '@',
  type: parameters.RecordType,
  line: parameters.RecordLine,
  value: parameters.Value,
  ttl: parameters.TTL ?? 600,
  weight: parameters.Weight,
  paused: parameters.Status === 'DISABLE',
  ...(parameters.Remark !== undefined && { remark: parameters.Remark }),
});

export const dnspod: Provider<Parameters> = {
  credential: TENCENT_CREDENTIAL,
  read: (request, body) => ({
    operation: OPERATIONS[String(request.headers['x-tc-action'])]!,
    parameters: JSON.parse(body),
    authentic: isSigned(request, body),
  }),
  operations: {
    domains({ domains }, { Offset = 0, Limit = 20 }) {
      if (!domains.length) throw new Refused(NO_DOMAINS);
      const DomainList = domains.map((Punycode, index) => ({
        DomainId: index + 1,
        Name: domainToUnicode(Punycode),
        Punycode,
      }));
      return {
        DomainCountInfo: { DomainTotal: domains.length },
        DomainList: DomainList.slice(Offset, Offset + Math.min(Limit, DOMAIN_MAX)),
      };
    },
    // `Subdomain` must equal the host, whereas `Keyword` may appear anywhere in host or value.
    list(zone, { Domain, Subdomain, RecordType, Keyword = '', Offset = 0, Limit = 100, ErrorOnEmpty }) {
      const found = zone
        .recordsOf(zone.listedAs(Domain))
        .filter(({ host, type }) => host === (Subdomain ?? host) && type === (RecordType ?? type))
        .filter(({ host, value }) => host.includes(Keyword) || value.includes(Keyword));
      const shown = found.slice(Offset, Offset + Limit);
      // Looks at the page, not at all matches: with 3 records and an `Offset` of 100 the request
      // is refused too, unless `ErrorOnEmpty` is "no".
      if (!shown.length && ErrorOnEmpty !== 'no') throw new Refused('记录列表为空。');
      return { RecordCountInfo: { TotalCount: found.length }, RecordList: shown.map(listed) };
    },
    create: (zone, parameters) => ({
      RecordId: zone.add({ domain: zone.listedAs(parameters.Domain), ...fieldsOf(parameters) }).id,
    }),
    modify(zone, parameters) {
      // The id must belong to the named domain; one from another domain is refused as not found.
      const record = zone.find(parameters.RecordId, zone.listedAs(parameters.Domain));
      // Sending the same values again is accepted here and only renews `updatedAt`. Without
      // `Status`, a paused record is resumed.
      return { RecordId: zone.change(record, fieldsOf(parameters)).id };
    },
    delete(zone, { RecordId, Domain }) {
      zone.remove(zone.find(RecordId, zone.listedAs(Domain)));
      return {};
    },
  },
  success: tencentSuccess,
  refusal: (message) => tencentRefusal(message, CODES[message]),
};
