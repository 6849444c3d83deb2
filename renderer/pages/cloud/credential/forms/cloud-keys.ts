/*
 * Describes the forms for cloud vendors' keys and for a Pages token as plain data, which the
 * helpers of form.ts check and store. None has its own tidied step, so texts are trimmed and one
 * of blanks alone counts as missing.
 */
import { settings } from '@/lib/links';
import { defineForm } from './form';

/**
 * Both fields start empty, so problemsOf reports each of them until it is filled in.
 */
export const tencentKeyForm = defineForm({
  title: '腾讯云密钥配置',
  defaults: { secretId: '', secretKey: '' },
  fields: [
    { name: 'secretId', label: 'SecretId', placeholder: '请输入 SecretId', required: '请输入 SecretId' },
    {
      name: 'secretKey',
      label: 'SecretKey',
      kind: 'secret',
      placeholder: '请输入 SecretKey',
      required: '请输入 SecretKey',
    },
  ],
});

export const aliyunKeyForm = defineForm({
  title: '阿里云密钥配置',
  defaults: { accessKeyId: '', accessKeySecret: '' },
  fields: [
    {
      name: 'accessKeyId',
      label: 'AccessKeyId',
      placeholder: '请输入 AccessKeyId',
      required: '请输入 AccessKeyId',
    },
    {
      name: 'accessKeySecret',
      label: 'AccessKeySecret',
      kind: 'secret',
      placeholder: '请输入 AccessKeySecret',
      required: '请输入 AccessKeySecret',
    },
  ],
});

export const rainyunKeyForm = defineForm({
  title: '雨云密钥配置',
  defaults: { apiKey: '' },
  fields: [
    {
      name: 'apiKey',
      label: 'API Key',
      kind: 'secret',
      placeholder: '请输入雨云 X-Api-Key',
      required: '请输入 API Key',
    },
  ],
});

/**
 * Puts the host of the API behind the name of the site. URL throws on an address without a scheme,
 * and this runs while the module loads, so both settings must be absolute addresses.
 */
const site = (name: string, api: string) => `${name}（${new URL(api).host}）`;

/**
 * The region starts as china, so a token alone is enough to save the form.
 */
export const edgeonePagesTokenForm = defineForm({
  title: 'EdgeOne Makers API Token',
  defaults: { region: 'china', apiToken: '' },
  fields: [
    {
      name: 'region',
      label: '服务区域',
      kind: 'select',
      placeholder: '请选择服务区域',
      options: [
        { label: site('中国站', settings.pagesApiChina), value: 'china' },
        { label: site('国际站', settings.pagesApiGlobal), value: 'global' },
      ],
      required: '请选择服务区域',
    },
    {
      name: 'apiToken',
      label: 'API Token',
      kind: 'secret',
      placeholder: '请输入 Pages API Token',
      hint: { text: '在 Pages 控制台 -> API Token 页面获取' },
      required: '请输入 API Token',
    },
  ],
});
