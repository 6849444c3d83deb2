/*
 * Defines the form for a model behind an OpenAI-compatible endpoint, and the presets that fill it
 * in. Settling the preset field passes its label to presetValues, which returns values for the
 * other fields. The preset is a helper, so storedConfig leaves it out and the filled values alone
 * are stored. No preset holds an API key; that has to be typed.
 */
import { defineForm } from './form';

const ZHIPU_CODING = 'https://open.bigmodel.cn/api/coding/paas/v4';
const ALIYUN_TOKEN_PLAN = 'https://token-plan.cn-beijing.maas.aliyuncs.com/compatible-mode/v1';
const DEEPSEEK = 'https://api.deepseek.com';
const MIMO_TOKEN_PLAN = 'https://token-plan-cn.xiaomimimo.com/v1';
const MIMO = 'https://api.xiaomimimo.com/v1';
const MINIMAX = 'https://api.minimaxi.com/v1';

/** Label, model, endpoint, and whether the model reads pictures. */
const PRESETS: [string, string, string, boolean][] = [
  ['智谱 GLM-5.3 （coding-plan）', 'GLM-5.3', ZHIPU_CODING, false],
  ['智谱 GLM-5.3-Flash （coding-plan）', 'GLM-5.3-Flash', ALIYUN_TOKEN_PLAN, true],
  ['阿里云 qwen3.8-max （token-plan）', 'qwen3.8-max', ALIYUN_TOKEN_PLAN, true],
  ['阿里云 qwen3.8-flash （token-plan）', 'qwen3.8-flash', ALIYUN_TOKEN_PLAN, true],
  ['DeepSeek deepseek-flash', 'deepseek-flash', DEEPSEEK, true],
  ['DeepSeek deepseek-v4-pro', 'deepseek-v4-pro', DEEPSEEK, false],
  ['小米 mimo-v2.6-pro （token-plan）', 'mimo-v2.6-pro', MIMO_TOKEN_PLAN, true],
  ['小米 mimo-v2.6 （token-plan）', 'mimo-v2.6', MIMO_TOKEN_PLAN, true],
  ['小米 mimo-v2.6-pro', 'mimo-v2.6-pro', MIMO, true],
  ['小米 mimo-v2.6', 'mimo-v2.6', MIMO, true],
  ['MiniMax-M3 （token-plan）', 'MiniMax-M3', MINIMAX, true],
];

/**
 * Looks a preset up by its label, because a model name can occur twice: mimo-v2.6-pro stands with
 * two endpoints. A label must therefore stay unique. A cleared choice matches none and gives
 * undefined.
 */
function presetValues(chosen: string) {
  const preset = PRESETS.find(([label]) => label === chosen);
  if (!preset) return undefined;
  const [, model, baseUrl, multimodal] = preset;
  // The 131072 tokens are 128 * 1024, the value of the 128K option below; a number outside those
  // options would have no label in the select.
  return { model, baseUrl, multimodal, maxTokens: 131072, temperature: 0.7 };
}

/**
 * The default of 4096 tokens is likewise the 4K option. The cast keeps multimodal a boolean, so
 * that a preset may set it to true.
 */
export const aiOpenaiForm = defineForm({
  title: 'AI 大模型配置',
  defaults: {
    preset: '',
    baseUrl: '',
    apiKey: '',
    model: '',
    maxTokens: 4096,
    temperature: 0.7,
    multimodal: false as boolean,
  },
  fields: [
    {
      name: 'preset',
      label: '快速预设',
      kind: 'select',
      placeholder: '选择常用模型以自动填充',
      options: PRESETS.map(([label]) => ({ label, value: label })),
      control: { clearable: true },
      hint: { text: '选择后会自动填充端点/模型等参数，仅需补充 API Key' },
      helper: true,
      // Fills the fields at this moment only. Whatever they hold on saving is stored, even if it
      // no longer fits the preset.
      settled: ({ preset }) => presetValues(preset),
    },
    {
      name: 'baseUrl',
      label: 'API 端点',
      placeholder: 'https://api.openai.com/v1',
      hint: { text: '兼容 OpenAI 协议的 API 地址' },
      required: '请输入 API 端点',
    },
    { name: 'apiKey', label: 'API Key', kind: 'secret', placeholder: 'sk-…', required: '请输入 API Key' },
    {
      name: 'model',
      label: '模型名称',
      placeholder: 'gpt-4o / deepseek-chat / ...',
      required: '请输入模型名称',
    },
    {
      name: 'maxTokens',
      label: '最大输出 Token',
      kind: 'select',
      options: [4, 8, 32, 128].map((size) => ({ label: `${size}K`, value: size * 1024 })),
    },
    {
      name: 'temperature',
      label: '温度 (Temperature)',
      kind: 'slider',
      control: { min: 0, max: 2, step: 0.1, ariaLabel: '温度' },
    },
    { name: 'multimodal', label: '多模态支持', kind: 'switch', hint: { text: '是否支持图片输入' } },
  ],
});
