import type { CredentialType } from '@/features/credentials/types';
import { aiOpenaiForm } from './ai-model';
import { aliyunKeyForm, edgeonePagesTokenForm, rainyunKeyForm, tencentKeyForm } from './cloud-keys';
import type { ConfigForm } from './form';
import { panel1panelForm } from './panel';
import { sshForm } from './ssh';
import { s3Form, webdavForm } from './storage';
import { aiWebSearchForm } from './web-search';

export const CONFIG_FORMS: Record<CredentialType, ConfigForm> = {
  ssh: sshForm,
  'ssh-terminal': sshForm,
  'ssh-sftp': sshForm,
  'tencent-key': tencentKeyForm,
  'aliyun-key': aliyunKeyForm,
  'rainyun-key': rainyunKeyForm,
  s3: s3Form,
  webdav: webdavForm,
  'edgeone-pages-token': edgeonePagesTokenForm,
  'ai-openai': aiOpenaiForm,
  'ai-web-search': aiWebSearchForm,
  'panel-1panel-v2': panel1panelForm,
};
