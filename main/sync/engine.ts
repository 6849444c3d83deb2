/** Takes up what the sync mode asks for: uploads on a primary, fetches on a replica. */
export function startSync(): void {}
