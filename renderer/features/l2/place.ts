/** The L2 master where a list offers it beside nodes, which are known by their ids. */
export const L2_MASTER = 'l2';
