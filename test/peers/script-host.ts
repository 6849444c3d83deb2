import { startHttps } from './https';

/** Puts what the installer was given where it was told to. */
const INSTALL = `
set -e
mkdir -p "$INSTALL_DIR"
cd "$INSTALL_DIR"
echo "$CERT_PEM_B64" | base64 -d > cert.pem
echo "$CERT_KEY_B64" | base64 -d > key.pem
echo "$CA_PEM_B64" | base64 -d > ca.pem
echo "$PORT $FIREWALL_OPEN" > options
`;

const UNINSTALL = `
if [ "$SILENT" != y ]; then
  read -rp '确定要卸载吗？[y/N] ' answer
  [ "$answer" = y ] || exit 0
fi
rm -r "$INSTALL_DIR"
`;

const SCRIPTS = new Map([
  ['/v3/node/install.sh', INSTALL],
  ['/v3/node/uninstall.sh', UNINSTALL],
  ['/v3/l2/install.sh', `${INSTALL}echo "$AGENT_PORT" > agent-port\n`],
  ['/v3/l2/uninstall.sh', UNINSTALL],
]);

/** Serves the scripts of general nodes and the L2 master. A shell accepts it with CURL_CA_BUNDLE set to `caFile`. */
export async function startScriptHost() {
  let elsewhere = '';
  const host = await startHttps(({ url = '' }, response) => {
    if (elsewhere) response.writeHead(302, { location: elsewhere }).end();
    else if (SCRIPTS.has(url)) response.end(SCRIPTS.get(url));
    else response.writeHead(404).end('not found');
  });
  return {
    ...host,
    /** Sends everybody on from now on. */
    redirect: (address: string) => void (elsewhere = address),
  };
}
