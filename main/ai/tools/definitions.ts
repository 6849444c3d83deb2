/*
 * Describes to the model the tools that it may call, in the shape that the chat protocol sends.
 * The names must equal the keys in `toolExecutors`, or a call ends in the text that the tool does
 * not exist.
 */
import type { ToolDefinition } from '../protocol';

/**
 * Callers give only `properties` and, where needed, `required`; the schema's outer type is added
 * here.
 */
const tool = (name: string, description: string, parameters: object): ToolDefinition => ({
  type: 'function',
  function: { name, description, parameters: { type: 'object', ...parameters } },
});

const text = (description: string) => ({ type: 'string', description });

/** Read the console's manual; the model always has them. */
export const toolDefinitions = [
  tool(
    'get_feature_docs',
    '查询面板功能的使用文档。不带参数时返回文档目录（编号、标题、关键词、摘要），带 docId 时返回该文档全文。用户询问某个功能怎么用、怎么配置或操作步骤时使用。',
    { properties: { docId: text('文档 id，取自目录，例如 "database"、"website-cert"；不填则返回目录') } },
  ),
  tool(
    'get_skill',
    '查询组合多个功能的现成方案。不带参数时返回技巧目录，带 skillId 时返回该技巧全文。用户描述运维难题、安全需求、可用性目标或需要多个功能配合的任务时使用，例如保护网站管理后台、多节点监控、备份容灾。',
    { properties: { skillId: text('技巧 id，取自目录；不填则返回目录') } },
  ),
  tool(
    'get_page_nav',
    '返回全部页面的导航说明：页面名称、路由路径、简要用途和子功能所在位置。用户询问某个功能或设置在哪里时使用。无需参数。',
    { properties: {} },
  ),
];

/** Offered only while the operator has web search switched on. */
export const webSearchTool = tool(
  'web_search',
  '在互联网上搜索最新信息，返回结果的标题、链接和摘要。用于实时信息（天气、新闻、股价、赛事）、你的知识截止之后发生的事，或用户明确要求搜索时。',
  { properties: { query: text('搜索关键词，精简为核心词，不超过 70 个字符') }, required: ['query'] },
);
