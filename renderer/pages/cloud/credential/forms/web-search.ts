import { defineForm } from './form';

const hostOf = (address: string) => address.replace(/^https?:\/\//i, '').replace(/\/+$/, '');

/** Vendors' pages copy a key together with its label. */
const withoutLabel = (key: string) => key.replace(/^(?:api[\s_-]?key|密钥|token)\s*[:：]/i, '').trim();

export const aiWebSearchForm = defineForm({
  title: '联网搜索配置',
  defaults: { provider: 'tencent', apiKey: '', baseUrl: '' },
  notice: () => ({
    type: 'info',
    title: '此处使用各服务商的独立联网搜索 API 服务（按量计费）',
    description:
      '非 Coding Plan / 套餐内含的 MCP 搜索能力。请使用对应服务商 API 平台的 API Key，并确保已开通服务且有余额。',
  }),
  fields: [
    {
      name: 'provider',
      label: '服务商',
      kind: 'select',
      placeholder: '请选择服务商',
      options: [
        {
          label: '腾讯云 WSA',
          value: 'tencent',
          hint: {
            text: '需在腾讯云控制台开通"联网搜索 API"服务并创建 API KEY。详见',
            docs: 'https://cloud.tencent.com/document/product/1806',
          },
        },
        {
          label: '智谱 GLM（API 平台）',
          value: 'zhipu',
          hint: {
            text: '需在智谱开放平台（open.bigmodel.cn）开通 Web Search API 服务并使用 API 余额，与 GLM Coding Plan 套餐额度不互通。详见',
            docs: 'https://docs.bigmodel.cn/cn/guide/tools/web-search',
          },
        },
        {
          label: '阿里云 AI 搜索',
          value: 'aliyun',
          hint: {
            text: '需在阿里云 AI 搜索开放平台创建 API-KEY（以 OS- 开头）。详见',
            docs: 'https://help.aliyun.com/zh/open-search/search-platform/developer-reference/web-search',
          },
        },
      ],
      required: '请选择服务商',
    },
    {
      name: 'baseUrl',
      label: 'API 域名',
      placeholder: 'default-xxxx.platform-cn-shanghai.opensearch.aliyuncs.com',
      hint: { text: '粘贴控制台公网 API 域名（无需 http(s):// 前缀，自动强制 HTTPS）' },
      shown: ({ provider }) => provider === 'aliyun',
      problem: ({ baseUrl }) => !hostOf(baseUrl).includes('.') && '请输入有效的 API 域名',
    },
    {
      name: 'apiKey',
      label: 'API Key',
      kind: 'secret',
      placeholder: '请输入 API Key',
      problem: ({ apiKey }) => !withoutLabel(apiKey) && '请输入 API Key',
    },
  ],
  stored: ({ baseUrl, ...config }) => ({
    ...config,
    apiKey: withoutLabel(config.apiKey),
    ...(baseUrl !== undefined && { baseUrl: hostOf(baseUrl) }),
  }),
});
