/*
 * Serves Rainyun's REST-like domain API from the shared zone. Method and path choose the
 * operation, and path, body and query are merged into one set of parameters. Domains are addressed
 * by their place in the zone, counted from 1, and records by the zone's own ids. The slash at a
 * path's end matters: the server asks `addressWithSlash` first and redirects before anything is
 * read.
 */
import type { IncomingMessage } from 'node:http';
import { lineCodes, pageOf, type Operation, type Provider } from './provider';
import { Refused, UNKNOWN_DOMAIN, type Zone, type ZoneRecord } from './zone';

/** The domain's id from the path, with the query or the body. */
interface Parameters {
  domainId?: number;
  options?: string;
  limit?: string;
  page_no?: string;
  /**
   * A number from a JSON body or text from the query; `recordOf` converts both.
   */
  record_id?: number | string;
  host: string;
  line: string;
  ttl: number;
  type: string;
  value: string;
  level?: number;
  rain_product_id?: number;
  rain_product_type?: string;
}

const KEYS = { apiKey: 'rainyun-key' };

const OPERATIONS: Record<string, Operation> = {
  'GET /product/domain/': 'domains',
  'GET /product/domain/:id/dns/': 'list',
  'POST /product/domain/:id/dns': 'create',
  'PATCH /product/domain/:id/dns': 'modify',
  'DELETE /product/domain/:id/dns/': 'delete',
};

/**
 * Only the first run of digits is replaced, so "PATCH /product/domain/2/dns" finds "PATCH
 * /product/domain/:id/dns". An unlisted path gives undefined.
 */
const operationAt = ({ method }: IncomingMessage, pathname: string) =>
  OPERATIONS[`${method} ${pathname.replace(/\d+/, ':id')}`];

/** Where Rainyun leads a request whose path only lacks the slash at its end. */
export function addressWithSlash(request: IncomingMessage): string | undefined {
  const [pathname = '', query] = request.url!.split('?');
  // Redirects only where the slash makes the difference: GET "/product/domain/2/dns?limit=20"
  // leads to "/product/domain/2/dns/?limit=20", while a POST to the same path is known as it
  // stands.
  if (operationAt(request, pathname) || !operationAt(request, `${pathname}/`)) return undefined;
  return `${pathname}/?${query}`;
}

const lines = lineCodes({ 默认: 'DEFAULT', 电信: 'LTEL', 联通: 'LCNC', 移动: 'LMOB', 境外: 'LFOR' });

function domainOf(zone: Zone, { domainId = 0 }: Parameters): string {
  // Id 2 is the entry at index 1. A missing id counts as 0 and looks at index -1, which is
  // undefined and therefore refused.
  const domain = zone.domains[domainId - 1];
  if (!domain) throw new Refused(UNKNOWN_DOMAIN);
  return domain;
}

const recordOf = (zone: Zone, parameters: Parameters) =>
  zone.find(Number(parameters.record_id), domainOf(zone, parameters));

const listed = (record: ZoneRecord) => ({
  record_id: record.id,
  host: record.host,
  value: record.value,
  type: record.type,
  ttl: record.ttl,
  line: lines.codeOf(record.line),
  is_pause: record.paused,
  level: record.priority,
  rain_product_id: record.product ? 1 : 0,
  rain_product_type: record.product ?? '',
});

/** As at Rainyun, a change that does not name the record's product takes it away. */
const fieldsOf = (parameters: Parameters) => ({
  host: parameters.host,
  type: parameters.type,
  value: parameters.value,
  ttl: parameters.ttl,
  line: lines.nameOf(parameters.line),
  priority: parameters.level,
  product: parameters.rain_product_id ? parameters.rain_product_type : undefined,
});

export const rainyun: Provider<Parameters> = {
  credential: { type: 'rainyun-key', config: KEYS },
  read(request, body) {
    const { url, headers } = request;
    // The base serves only to parse `url`, which holds just a path and query.
    const { pathname, searchParams } = new URL(url!, 'https://rainyun.example');
    const [domainId] = /\d+/.exec(pathname) ?? [];
    // Later spreads win: the query overrides the body, and the body overrides the path's id. A
    // body is parsed only under the exact JSON content type, so requests without one do not fail
    // in the parser.
    return {
      operation: operationAt(request, pathname)!,
      parameters: {
        ...(domainId && { domainId: Number(domainId) }),
        ...(headers['content-type'] === 'application/json' && JSON.parse(body)),
        ...Object.fromEntries(searchParams),
      },
      authentic: headers['x-api-key'] === KEYS.apiKey,
    };
  },
  operations: {
    domains(zone, { options }) {
      // The paging arrives as JSON text within one query parameter. A `perPage` of 500 is cut to
      // 100, so page 2 then starts at the 101st domain.
      const { page, perPage } = JSON.parse(options!);
      const domains = zone.domains.map((domain, index) => ({ id: index + 1, domain }));
      return { TotalRecords: domains.length, Records: pageOf(domains, page, Math.min(perPage, 100)) };
    },
    list(zone, parameters) {
      const found = zone.recordsOf(domainOf(zone, parameters));
      const shown = pageOf(found, parameters.page_no, parameters.limit);
      // An empty page is null instead of an empty list, while the total still counts the domain's
      // records.
      return { TotalRecords: found.length, Records: shown.length ? shown.map(listed) : null };
    },
    create: (zone, parameters) => ({
      record_id: zone.add({ domain: domainOf(zone, parameters), ...fieldsOf(parameters) }).id,
    }),
    modify(zone, parameters) {
      zone.change(recordOf(zone, parameters), fieldsOf(parameters));
      return {};
    },
    delete(zone, parameters) {
      zone.remove(recordOf(zone, parameters));
      return {};
    },
  },
  success: (data) => ({ code: 200, data }),
  refusal: (message) => ({ status: 400, body: { code: 30001, message } }),
};
