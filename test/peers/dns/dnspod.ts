import { createHash, createHmac, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type * as Models from 'tencentcloud-sdk-nodejs-dnspod/tencentcloud/services/dnspod/v20210323/dnspod_models';
import type { Operation, Provider } from './provider';
import { Refused, type ZoneRecord } from './zone';

type Parameters = Models.DescribeRecordListRequest & Models.ModifyRecordRequest;

const KEYS = { secretId: 'AKIDstandin', secretKey: 'tencent-secret' };

const OPERATIONS: Record<string, Operation> = {
  DescribeDomainList: 'domains',
  DescribeRecordList: 'list',
  CreateRecord: 'create',
  ModifyRecord: 'modify',
  DeleteRecord: 'delete',
};

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

/** Checks a request's TC3-HMAC-SHA256 signature, which all Tencent Cloud services share. */
export function isSignedBy({ secretId, secretKey }: typeof KEYS, { headers }: IncomingMessage, body: string) {
  const [, id, scope = '', signature] =
    /Credential=([^/]+)\/(\S+), .*Signature=(\w+)/.exec(headers.authorization ?? '') ?? [];
  const signedHeaders = `content-type:${headers['content-type']}\nhost:${headers.host!.split(':')[0]}\n`;
  const canonical = ['POST', '/', '', signedHeaders, 'content-type;host', sha256(body)].join('\n');
  const signed = ['TC3-HMAC-SHA256', headers['x-tc-timestamp'], scope, sha256(canonical)].join('\n');
  const key = scope.split('/').reduce<string | Buffer>(hmac, `TC3${secretKey}`);
  return id === secretId && signature === hmac(key, signed).toString('hex');
}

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
  domain: parameters.Domain,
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
  credential: { type: 'tencent-key', config: KEYS },
  read: (request, body) => ({
    operation: OPERATIONS[String(request.headers['x-tc-action'])]!,
    parameters: JSON.parse(body),
    authentic: isSignedBy(KEYS, request, body),
  }),
  operations: {
    domains: (zone, { Limit }) => ({
      DomainList: zone.domains.slice(0, Limit).map((Name, index) => ({ DomainId: index + 1, Name })),
    }),
    list(zone, { Domain, Subdomain, RecordType, Keyword = '', Offset = 0, Limit = 100, ErrorOnEmpty }) {
      const found = zone
        .recordsOf(Domain)
        .filter(({ host, type }) => host === (Subdomain ?? host) && type === (RecordType ?? type))
        .filter(({ host, value }) => host.includes(Keyword) || value.includes(Keyword));
      const shown = found.slice(Offset, Offset + Limit);
      if (!shown.length && ErrorOnEmpty !== 'no') throw new Refused('记录列表为空。');
      return { RecordCountInfo: { TotalCount: found.length }, RecordList: shown.map(listed) };
    },
    create: (zone, parameters) => ({ RecordId: zone.add(fieldsOf(parameters)).id }),
    modify: (zone, parameters) => ({
      RecordId: zone.change(zone.find(parameters.RecordId, parameters.Domain), fieldsOf(parameters)).id,
    }),
    delete(zone, { RecordId, Domain }) {
      zone.remove(zone.find(RecordId, Domain));
      return {};
    },
  },
  success: (result) => ({ Response: { ...result, RequestId: randomUUID() } }),
  refusal: (Message) => ({
    status: 200,
    body: { Response: { Error: { Code: 'FailedOperation', Message }, RequestId: randomUUID() } },
  }),
};
