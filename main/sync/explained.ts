/** Runs a step; whatever goes wrong in it is said in the operator's words. */
export function explained<Result>(failure: string, step: () => Result): Result {
  try {
    return step();
  } catch (error) {
    throw new Error(failure, { cause: error });
  }
}
