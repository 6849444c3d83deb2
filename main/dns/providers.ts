/*
 * Binds each DNS provider to its channels, checks and client, under the code that names the
 * provider. An entry has two sides: `register` serves the requests of a page, while `txtRecords`
 * lets other code add, find and remove TXT records without knowing which provider it deals with.
 * Building the table registers no handlers; that happens when `register` is called. Aliyun and
 * Tencent address a domain by name, Rainyun by a numeric id, and that decides their argument
 * names, zone check and TXT helper.
 */
import {
  aliyunDns as aliyunChannels,
  dnspod as dnspodChannels,
  rainyunDns as rainyunChannels,
  type DnsProviderCode,
} from '@bridge/dns';
import * as aliyun from './aliyun';
import { validateDomain, validateDomainId, validateLongRecordId, validateRecordId } from './checks';
import * as dnspod from './dnspod';
import { requestsOf } from './family';
import * as rainyun from './rainyun';
import { txtByDomainId, txtByDomainName, type TxtOperations } from './txt-records';

interface DnsProvider {
  /** Serves what the provider's page asks. */
  register(): void;
  /** For the challenges of a certificate authority. */
  txtRecords: TxtOperations;
}

/**
 * Spread into the entries whose zone is a domain name. A provider that uses ids has to give its
 * own `fields`, `checkZone` and `searches`.
 */
const BY_NAME = {
  fields: { zone: 'domain', type: 'recordType', host: 'subDomain' },
  checkZone: validateDomain,
  searches: true,
};

/** All that the main process knows of a DNS provider beside its client. */
export const DNS_PROVIDERS: Record<DnsProviderCode, DnsProvider> = {
  aliyun: {
    register: requestsOf({
      ...BY_NAME,
      channels: {
        domainSimpleList: aliyunChannels.aliyunDnsDomainSimpleList,
        recordList: aliyunChannels.aliyunDnsRecordList,
        recordOptions: aliyunChannels.aliyunDnsRecordOptions,
        createRecord: aliyunChannels.aliyunDnsCreateRecord,
        modifyRecord: aliyunChannels.aliyunDnsModifyRecord,
        deleteRecord: aliyunChannels.aliyunDnsDeleteRecord,
      },
      label: '阿里云',
      checkRecordId: validateLongRecordId,
      client: aliyun,
    }),
    txtRecords: txtByDomainName(aliyun, 'default', 'keyword'),
  },
  tencent: {
    register: requestsOf({
      ...BY_NAME,
      channels: {
        domainSimpleList: dnspodChannels.dnspodDomainSimpleList,
        recordList: dnspodChannels.dnspodRecordList,
        recordOptions: dnspodChannels.dnspodRecordOptions,
        createRecord: dnspodChannels.dnspodCreateRecord,
        modifyRecord: dnspodChannels.dnspodModifyRecord,
        deleteRecord: dnspodChannels.dnspodDeleteRecord,
      },
      label: '',
      checkRecordId: validateRecordId,
      client: dnspod,
    }),
    txtRecords: txtByDomainName(dnspod, '默认', 'subdomain'),
  },
  rainyun: {
    register: requestsOf({
      channels: {
        domainSimpleList: rainyunChannels.rainyunDnsDomainSimpleList,
        recordList: rainyunChannels.rainyunDnsRecordList,
        recordOptions: rainyunChannels.rainyunDnsRecordOptions,
        createRecord: rainyunChannels.rainyunDnsCreateRecord,
        modifyRecord: rainyunChannels.rainyunDnsModifyRecord,
        deleteRecord: rainyunChannels.rainyunDnsDeleteRecord,
      },
      label: '雨云',
      fields: { zone: 'domainId', type: 'type', host: 'host' },
      checkZone: validateDomainId,
      checkRecordId: validateRecordId,
      searches: false,
      client: {
        ...rainyun,
        // The shared handler passes the record id inside the data, but this client wants it as an
        // argument of its own. The override must follow the spread, or the client's own function
        // would win.
        modifyRecord: (credentialId, domainId, data) =>
          rainyun.modifyRecord(credentialId, domainId, data.recordId, data),
      },
    }),
    txtRecords: txtByDomainId,
  },
};
