/** A field that a service left out stays absent in the row made of its reply. */
export const withoutAbsent = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== undefined)) as Row;
