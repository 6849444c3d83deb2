import * as aliyun from './aliyun';
import { validateDomain, validateDomainId, validateLongRecordId, validateRecordId } from './checks';
import * as dnspod from './dnspod';
import { registerFamily } from './family';
import * as rainyun from './rainyun';

const BY_NAME = {
  fields: { zone: 'domain', type: 'recordType', host: 'subDomain' },
  checkZone: validateDomain,
  searches: true,
};

export const registerDnspodIpc = () =>
  registerFamily({
    ...BY_NAME,
    prefix: 'dnspod',
    label: '',
    checkRecordId: validateRecordId,
    provider: dnspod,
  });

export const registerAliyunDnsIpc = () =>
  registerFamily({
    ...BY_NAME,
    prefix: 'aliyundns',
    label: '阿里云',
    checkRecordId: validateLongRecordId,
    provider: aliyun,
  });

export const registerRainyunDnsIpc = () =>
  registerFamily({
    prefix: 'rainyundns',
    label: '雨云',
    fields: { zone: 'domainId', type: 'type', host: 'host' },
    checkZone: validateDomainId,
    checkRecordId: validateRecordId,
    searches: false,
    provider: {
      ...rainyun,
      modifyRecord: (credentialId, domainId, data) =>
        rainyun.modifyRecord(credentialId, domainId, data.recordId, data),
    },
  });
