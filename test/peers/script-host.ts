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

/** Serves the install script of general nodes. A shell accepts it with CURL_CA_BUNDLE set to `caFile`. */
export async function startScriptHost() {
  let elsewhere = '';
  const host = await startHttps(({ url }, response) => {
    if (elsewhere) response.writeHead(302, { location: elsewhere }).end();
    else if (url === '/v3/node/install.sh') response.end(INSTALL);
    else response.writeHead(404).end('not found');
  });
  return {
    ...host,
    /** Sends everybody on from now on. */
    redirect: (address: string) => void (elsewhere = address),
  };
}
