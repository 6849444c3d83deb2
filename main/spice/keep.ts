/** Several times what a server asks a client to keep of one kind. */
const MOST_KEPT = 1024;

/** Keeps what the server will refer to by its id. One that asks for more loses the oldest. */
export function keep<Value>(kept: Map<bigint, Value>, id: bigint, value: Value): void {
  kept.delete(id);
  kept.set(id, value);
  if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
}
