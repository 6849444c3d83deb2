import { backupSchedules } from './backup-schedules';
import { containerBackups } from './container-backups';
import { containerRoutes } from './containers';
import { databaseBackups } from './database-backups';
import { databaseRoutes } from './databases';
import { fileTasks } from './file-tasks';
import { files } from './files';
import { firewallRoutes } from './firewall';
import { imageRoutes } from './images';
import { l2Alerts } from './l2-alerts';
import { l2Certificates } from './l2-certificates';
import { l2Link } from './l2-link';
import { l2Master } from './l2-master';
import { l2Reports } from './l2-reports';
import { logRoutes } from './logs';
import { maintenance } from './maintenance';
import { networkRoutes } from './networks';
import { probes } from './probes';
import { redisRoutes } from './redis';
import { relaylineRoutes } from './relayline';
import { resources } from './resources';
import type { Family } from './routes';
import { javaRoutes } from './runtime-java';
import { phpRoutes } from './runtime-php';
import { bunRoutes, goRoutes, nodejsRoutes, pythonRoutes } from './runtime-projects';
import { edgeSites, nodeSites } from './sites';
import { taskRoutes } from './tasks';
import { terminals } from './terminals';
import { version } from './version';
import { VIRT_FAMILIES } from './virt/families';
import { volumeRoutes } from './volumes';
import { webTraffic } from './web-traffic';

/** What each kind of peer answers. A family of paths has a file of its own and its place here. */
export const FAMILIES = {
  node: [
    version('node'),
    taskRoutes,
    logRoutes,
    l2Link,
    files,
    fileTasks,
    containerRoutes,
    containerBackups,
    phpRoutes,
    nodejsRoutes,
    bunRoutes,
    pythonRoutes,
    goRoutes,
    javaRoutes,
    databaseRoutes('mysql'),
    databaseRoutes('pg'),
    databaseBackups,
    backupSchedules,
    redisRoutes,
    imageRoutes,
    networkRoutes,
    volumeRoutes,
    resources,
    probes,
    webTraffic,
    maintenance,
    relaylineRoutes,
    firewallRoutes,
    nodeSites,
    terminals,
    ...VIRT_FAMILIES,
  ],
  l2: [version('l2'), taskRoutes, logRoutes, l2Master, l2Alerts, l2Certificates, l2Reports, edgeSites],
} satisfies Record<string, Family[]>;
