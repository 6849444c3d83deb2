import { edgeone } from '@bridge/edgeone';
import { membersOf, textField } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { validateCredentialId } from '../credential/checks';
import { validateMetric, validatePage, validatePurge, validateReportQuery, validateZoneId } from './checks';
import { createPurgeTask, getPurgeTasks } from './purges';
import { getBillingData, getOriginPullData, getTopAnalysisData } from './traffic';
import { getAccelerationDomains, getZoneList, getZoneSimpleList } from './zones';

const listZones = logged('获取EdgeOne站点列表', '', getZoneList);
const listZoneOptions = logged('获取EdgeOne站点精简列表', '', getZoneSimpleList);
const listDomains = logged('获取EdgeOne加速域名列表', '', getAccelerationDomains);
const readTraffic = logged('获取EdgeOne计费数据', '', getBillingData);
const readOriginPulls = logged('获取EdgeOne回源数据', '', getOriginPullData);
const readTopList = logged('获取EdgeOne Top分析数据', '', getTopAnalysisData);
const purge = logged('提交EdgeOne缓存清理任务', '', createPurgeTask);
const listPurges = logged('获取EdgeOne缓存清理记录', '', getPurgeTasks);

const checkAccount = (args: unknown) => validateCredentialId(membersOf(args).credentialId);
const checkZone = (args: unknown) => [checkAccount(args), validateZoneId(membersOf(args).zoneId)] as const;
const checkReport = (args: unknown) => [checkAccount(args), validateReportQuery(membersOf(args))] as const;

/** Only the failures of the service are logged, not those of the checks. */
export function registerEdgeoneIpc(): void {
  handle(edgeone.edgeoneZoneList, (args) => {
    const { keyword, page } = membersOf(args);
    return listZones(checkAccount(args), textField(keyword), validatePage(page));
  });
  handle(edgeone.edgeoneZoneSimpleList, (args) => listZoneOptions(checkAccount(args)));
  handle(edgeone.edgeoneAccelerationDomains, (args) => listDomains(...checkZone(args)));
  handle(edgeone.edgeoneBillingData, (args) => readTraffic(...checkReport(args)));
  handle(edgeone.edgeoneOriginPullData, (args) => readOriginPulls(...checkReport(args)));
  handle(edgeone.edgeoneTopAnalysisData, (args) =>
    readTopList(...checkReport(args), validateMetric(membersOf(args).metric)),
  );
  handle(edgeone.edgeoneCreatePurgeTask, (args) => purge(...checkZone(args), validatePurge(membersOf(args))));
  handle(edgeone.edgeonePurgeTasks, (args) => listPurges(...checkZone(args)));
}
