import { openCredential } from '../credential/open';

const SUPPORTED_TYPE = 'ai-openai';

export interface AiSettings {
  baseUrl: string;
  apiKey: string;
  model: string;
  maxTokens: number;
  temperature: number;
  /** The model takes images. */
  multimodal: boolean;
}

type StoredConfig = Partial<Omit<AiSettings, 'temperature'>> & { temperature?: number | null };

/** The endpoint, key and model of an AI credential that can be used. */
export function resolveAiConfig(credentialId: number): AiSettings {
  const config: StoredConfig = openCredential(credentialId, SUPPORTED_TYPE, {
    wrongType: '该凭证类型不支持 AI 对话',
  }).config;
  // Many documents give the address of the requests.
  const baseUrl = String(config.baseUrl ?? '').replace(/(\/+chat\/completions)?\/*$/, '');
  if (!baseUrl) throw new Error('凭证配置缺少 API 端点(baseUrl)');
  if (!config.apiKey) throw new Error('凭证配置缺少 API Key');
  if (!config.model) throw new Error('凭证配置缺少模型名称(model)');
  return {
    baseUrl,
    apiKey: config.apiKey,
    model: config.model,
    maxTokens: config.maxTokens || 4096,
    temperature: config.temperature ?? 0.7,
    multimodal: Boolean(config.multimodal),
  };
}
