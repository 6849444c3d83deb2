import { createTencentClient } from '../cloud/tencent';
import { settings } from '../core/settings';

export type * as Teo from 'tencentcloud-sdk-nodejs-teo/tencentcloud/services/teo/v20220901/teo_models';

export const createTeoClient = (credentialId: number) =>
  createTencentClient(credentialId, settings.edgeoneApi, async () => {
    const { teo } = await import('tencentcloud-sdk-nodejs-teo');
    return teo.v20220901.Client;
  });
