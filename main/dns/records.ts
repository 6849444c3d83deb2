/*
 * Holds the paging and TTL helpers that give record lists of different providers one shape.
 */
import type { DnsRecordOptions, DnsRecordPage } from '@bridge/dns';

export const PAGE_SIZE = 100;

export interface RecordQuery {
  page?: number | string;
  keyword?: string;
  recordType?: string;
}

/**
 * '2' gives 2; undefined, 0 and 'x' give 1, since a comparison with NaN is false.
 */
export function pageNumber(page: RecordQuery['page']): number {
  const number = Number(page);
  return number >= 1 ? number : 1;
}

/**
 * With a total of 101, page 1 has more (100 < 101) and page 2 does not (200 < 101 fails).
 */
export const recordPage = <Row>(page: number, total: number, records: Row[]): DnsRecordPage<Row> => ({
  total,
  page,
  pageSize: PAGE_SIZE,
  hasMore: page * PAGE_SIZE < total,
  records,
});

const TTL_LABELS = {
  60: '1 分钟',
  300: '5 分钟',
  600: '10 分钟',
  1800: '30 分钟',
  3600: '1 小时',
  43200: '12 小时',
  86400: '1 天',
};

export const ttlOptionsOf = (...seconds: (keyof typeof TTL_LABELS)[]): DnsRecordOptions['ttlOptions'] =>
  seconds.map((value) => ({ label: TTL_LABELS[value], value }));
