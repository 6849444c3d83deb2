interface PortChoice {
  key: string;
  /** A port that is only exposed has the container's own number as its host port. */
  isPublished: boolean;
  hostPort: number;
  containerPort: number;
}

const MAPPED = /:(\d+)->(\d+)\/\w+$/;
const EXPOSED = /^(\d+)\/\w+$/;

/** Reads "0.0.0.0:8080->80/tcp" or "80/tcp"; a range or anything else gives no choice. */
export function parsePort(text: unknown): PortChoice | undefined {
  if (typeof text !== 'string') return undefined;
  const [, host, container] = MAPPED.exec(text) ?? EXPOSED.exec(text) ?? [];
  if (!host) return undefined;
  return {
    key: container ? `${host}->${container}` : host,
    isPublished: Boolean(container),
    hostPort: Number(host),
    containerPort: Number(container ?? host),
  };
}
