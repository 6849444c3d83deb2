type Listener = (reason: string) => void;

const listeners = new Set<Listener>();

/** The node list and the L2 settings are shared with replicas: who publishes them listens here. */
export const onSharedChange = (listener: Listener) => void listeners.add(listener);

/** The reason is for the log. */
export const sharedDataChanged = (reason: string) => listeners.forEach((listener) => listener(reason));
