/** Families that are still to come. Each moves to a file of its own, with its types, when its handlers stand. */
export const later: Record<string, object> = {};
