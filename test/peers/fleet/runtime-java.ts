/*
 * Plays the Java runtime on top of the shared runtime paths. The deploy state comes from comparing
 * the JAR's modification time with the one noted at the last restart or apply, so a JAR copied in
 * afterwards shows as waiting. JVM settings are kept as sent and merged into the configuration
 * reply, and the diagnostics return fixed text while the container runs.
 */
import { statSync } from 'node:fs';
import type { PeerEnvironment } from './environment';
import { Refusal, type Family } from './routes';
import { runtimeRoutes } from './runtime-common';

const JAR = 'app/app.jar';
const JVM_SETTINGS = 'kvr/jvm.json';
/** Holds the modification time of the JAR that runs. */
const APPLIED = 'kvr/applied';

const OUTPUTS = {
  jstack: `Full thread dump OpenJDK 64-Bit Server VM (21.0.5+11 mixed mode):

"main" #1 prio=5 os_prio=0 tid=0x00007f3c nid=0x7 waiting on condition
   java.lang.Thread.State: TIMED_WAITING (sleeping)
\tat java.lang.Thread.sleep(java.base@21.0.5/Thread.java:509)
`,
  jmap: ` num     #instances         #bytes  class name (module)
-------------------------------------------------------
   1:         48211        4620128  [B (java.base@21.0.5)
   2:         45907        1101768  java.lang.String (java.base@21.0.5)
`,
};

/**
 * A missing JAR gives undefined instead of an exception, which the callers turn into size 0, an
 * empty time or `missing`.
 */
const jarOf = ({ place }: PeerEnvironment) => statSync(place(JAR), { throwIfNoEntry: false });

function deployStateOf(environment: PeerEnvironment): string {
  const jar = jarOf(environment);
  if (!jar) return 'missing';
  // A JAR is a ZIP archive, whose first two bytes read `PK`. The check for a missing file comes
  // first, since there would be no content to look at.
  if (!environment.read(JAR)!.startsWith('PK')) return 'invalid';
  return environment.read(APPLIED) === String(jar.mtimeMs) ? 'ready' : 'pendingApply';
}

/**
 * Must follow a start, or the state stays `pendingApply` although the new JAR runs.
 */
const onStart = (environment: PeerEnvironment) =>
  environment.write(APPLIED, String(jarOf(environment)?.mtimeMs));

/** A JAR is deployed as on a real node: by putting it into the container's folder. */
export const javaRoutes: Family = (peer) => {
  const route = runtimeRoutes(peer, 'java', {
    onStart,
    status: (environment) => ({
      deployState: deployStateOf(environment),
      appJarSize: jarOf(environment)?.size ?? 0,
      exitCode: environment.container.running ? 0 : 143,
      oomKilled: false,
    }),
    config(environment) {
      const jar = jarOf(environment);
      return {
        ...environment.readJson(JVM_SETTINGS, {}),
        appJarExists: !!jar,
        appJarSize: jar?.size ?? 0,
        appJarModTime: jar?.mtime.toISOString().slice(0, 19).replace('T', ' ') ?? '',
        appJarPendingApply: deployStateOf(environment) === 'pendingApply',
      };
    },
  });

  route('PUT jvm', ({ writeJson }, settings) => {
    if (/["';&|`$]/.test(settings.extraOpts)) throw new Refusal('追加参数含有不允许的字符', 400);
    writeJson(JVM_SETTINGS, settings);
  });

  route('POST apply', (environment) =>
    environment.task('java-apply', () => {
      // Checked inside the task, so a bad JAR makes the task's work throw before the container is
      // started or the time noted.
      if (['missing', 'invalid'].includes(deployStateOf(environment))) throw new Error('app.jar 校验失败');
      peer.containers.setRunning(environment.container, true);
      onStart(environment);
    }),
  );

  for (const [diagnostic, output] of Object.entries(OUTPUTS)) {
    route(`GET ${diagnostic}`, ({ requireRunning }) => {
      requireRunning();
      return { output };
    });
  }
};
