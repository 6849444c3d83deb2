/*
 * Asks three search services, each in its own request shape, and brings their replies into one
 * `SearchItem` form. `doFetch` deals with transport and status; the functions here look for errors
 * that a service reports inside a successful reply. `searchServices` is the way in, keyed by the
 * provider named in the credential.
 */
import { doFetch, type SearchRequest } from './fetch';

/**
 * Members are never null: what a service left out is an empty string, which the formatter skips.
 */
export interface SearchItem {
  title: string;
  url: string;
  snippet: string;
  source: string;
  date: string;
}

const RESULT_COUNT = 5;

/** A member of what a service found; every service has its own names for the same things. */
type Found = Record<string, string | null | undefined>;

const searchItem = (
  title: string | null | undefined,
  url?: string | null,
  snippet?: string | null,
  source?: string | null,
  date?: string | null,
): SearchItem => ({
  title: title || '',
  url: url || '',
  snippet: snippet || '',
  source: source || '',
  date: date || '',
});

/** The service's own words for a failure that it tells in a regular reply. */
const told = (label: string, code: unknown, message: unknown) =>
  new Error(`${label}返回错误：${code ?? ''} ${message ?? ''}`);

/** Each page comes as JSON text of its own. */
function parsePage(page: string | Found): Found[] {
  // A page that is already an object is taken as it is.
  if (typeof page !== 'string') return [page];
  try {
    return [JSON.parse(page) as Found];
  } catch {
    // A page that cannot be parsed costs only itself, since `flatMap` drops the empty list and the
    // others remain.
    return [];
  }
}

interface TencentReply {
  Response?: {
    Error?: { Code?: string; Message?: string };
    Pages?: (string | Found)[] | null;
    /** A notice of the service: why there is nothing, or what to know about the pages. */
    Msg?: string;
  };
}

async function searchTencent(query: string, service: SearchRequest): Promise<SearchItem[]> {
  const reply = (await doFetch(
    `https://${service.baseUrl}/SearchPro`,
    { Query: query },
    service,
    '腾讯云',
  )) as TencentReply;
  // An error counts before anything else in the reply. A reply without `Response` has no pages and
  // ends as an empty result.
  const { Error: failure, Pages, Msg: notice } = reply.Response ?? {};
  if (failure) throw told('腾讯云', failure.Code, failure.Message);
  const pages = Pages ?? [];
  // The same notice has two meanings: without pages it is the reason for a failure, with pages it
  // is only a remark.
  if (!pages.length && notice) throw new Error(`腾讯云拒绝查询：${notice}，请更换关键词后重试`);
  const items = pages
    .flatMap(parsePage)
    .map(({ title, url, passage, content, site, date }) =>
      searchItem(title, url, passage || content, site, date),
    );
  // The remark goes last as an item of its own, so the model reads it with the results. Two
  // readable pages and a notice give three items.
  return notice ? [...items, searchItem('【服务商提示】', '', notice)] : items;
}

interface ZhipuReply {
  error?: { code?: string; message?: string };
  search_result?: Found[] | null;
}

async function searchZhipu(query: string, service: SearchRequest): Promise<SearchItem[]> {
  const body = {
    search_query: query,
    search_engine: 'search_std',
    search_intent: false,
    count: RESULT_COUNT,
  };
  const reply = (await doFetch(
    `https://${service.baseUrl}/paas/v4/web_search`,
    body,
    service,
    '智谱',
  )) as ZhipuReply;
  // A reply with a good status can still carry an error; without this check it would look like a
  // search that found nothing.
  if (reply.error) throw told('智谱', reply.error.code, reply.error.message);
  return (reply.search_result ?? []).map(({ title, link, content, media, publish_date }) =>
    searchItem(title, link, content, media, publish_date),
  );
}

interface AliyunReply {
  code?: string;
  message?: string;
  result?: { search_result?: Found[] | null };
}

const ALIYUN_PATH = '/v3/openapi/workspaces/default/web-search/ops-web-search-001';

async function searchAliyun(query: string, service: SearchRequest): Promise<SearchItem[]> {
  const body = { query, top_k: RESULT_COUNT, query_rewrite: true, content_type: 'snippet' };
  const reply = (await doFetch(
    `https://${service.baseUrl}${ALIYUN_PATH}`,
    body,
    service,
    '阿里云',
  )) as AliyunReply;
  // A code alone marks the failure, even when its message is empty.
  if (reply.code) throw told('阿里云', reply.code, reply.message);
  return (reply.result?.search_result ?? []).map(({ title, link, snippet, content }) =>
    searchItem(title, link, snippet || content),
  );
}

/**
 * A provider that has no entry here is reported as unsupported by `executeWebSearch`, before any
 * request is sent.
 */
export const searchServices = new Map([
  ['tencent', searchTencent],
  ['zhipu', searchZhipu],
  ['aliyun', searchAliyun],
]);
