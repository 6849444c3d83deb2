/*
 * Ties the server channels to the service. Apart from the one for the options, each handler checks
 * its arguments and then calls a service function wrapped in logged. The checks run while the
 * arguments of that call are evaluated, so a refused value causes neither a request nor a log
 * entry.
 */
import { rainyunServers } from '@bridge/rainyun-servers';
import { membersOf } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { validateCredentialId } from '../credential/checks';
import {
  validateAction,
  validateConsoleType,
  validateKeyword,
  validatePaging,
  validateSearchType,
  validateServerId,
  validateTagName,
} from './checks';
import {
  getServerDetail,
  getServerList,
  getServerOptions,
  getServerVncUrl,
  powerAction,
  updateServerTag,
} from './service';

const listServers = logged('获取雨云服务器列表', '', getServerList);
const changeTag = logged('修改雨云服务器标签', '', updateServerTag);
const readDetail = logged('获取雨云服务器详情', '', getServerDetail);
const switchPower = logged('雨云服务器电源操作', '', powerAction);
const readConsoleLink = logged('获取雨云服务器 VNC 地址', '', getServerVncUrl);

/**
 * The result is spread as the first two arguments of a service call. With both ids missing, the
 * error names credentialId, which is checked first.
 */
function checkServer(args: unknown): [credentialId: number, serverId: number] {
  const { credentialId, serverId } = membersOf(args);
  return [validateCredentialId(credentialId), validateServerId(serverId)];
}

/** Only the failures of the service are logged, not those of the checks. */
export function registerRainyunServersIpc(): void {
  handle(rainyunServers.rainyunServerList, (args) => {
    const { credentialId, page, pageSize, searchType, keyword } = membersOf(args);
    // Arguments are checked in the order written, so a wrong page is reported before a wrong
    // pageSize.
    return listServers(validateCredentialId(credentialId), {
      page: validatePaging(page, 'page', 1000),
      pageSize: validatePaging(pageSize, 'pageSize', 100),
      searchType: validateSearchType(searchType),
      keyword: validateKeyword(keyword),
    });
  });
  // This needs no credential and sends nothing: the reply is a fixed list.
  handle(rainyunServers.rainyunServerOptions, getServerOptions);
  // The spread comes first, so wrong ids are reported before a wrong tag.
  handle(rainyunServers.rainyunServerUpdateTag, (args) =>
    changeTag(...checkServer(args), validateTagName(membersOf(args).tagName)),
  );
  handle(rainyunServers.rainyunServerDetail, (args) => readDetail(...checkServer(args)));
  handle(rainyunServers.rainyunServerPower, (args) =>
    switchPower(...checkServer(args), validateAction(membersOf(args).action)),
  );
  handle(rainyunServers.rainyunServerVncUrl, (args) =>
    readConsoleLink(...checkServer(args), validateConsoleType(membersOf(args).consoleType)),
  );
}
