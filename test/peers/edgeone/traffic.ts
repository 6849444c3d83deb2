import type * as Teo from 'tencentcloud-sdk-nodejs-teo/tencentcloud/services/teo/v20220901/teo_models';

const HOUR = 3600;

/** What one request weighs in each metric; a bandwidth follows from its flux. */
const WEIGHTS: Record<string, number> = {
  l7Flow_request: 1,
  l7Flow_outFlux: 48_000,
  l7Flow_inFlux: 2600,
  l7Flow_flux: 50_600,
  l7Flow_request_hy: 0.12,
  l7Flow_outFlux_hy: 900,
  l7Flow_inFlux_hy: 7000,
};

/** Seconds between the points, as EdgeOne chooses them for a span. */
const intervalOf = (span: number) => (span <= 2 * HOUR ? 60 : span <= 48 * HOUR ? 300 : HOUR);

/** A daily wave with some ripples. */
const requestsPerSecond = (time: number) =>
  6 + 4 * Math.sin((time / (24 * HOUR)) * 2 * Math.PI) + Math.sin(time / 2100) + 0.4 * Math.sin(time / 470);

/** The traffic of so many zones together. */
export function timingRecord(
  zones: number,
  query: Teo.DescribeTimingL7AnalysisDataRequest,
): Teo.TimingDataRecord {
  const start = Date.parse(query.StartTime) / 1000;
  const span = Date.parse(query.EndTime) / 1000 - start;
  const interval = intervalOf(span);
  const times = Array.from(
    { length: Math.ceil(span / interval) },
    (_, index) => start + index * interval,
  ).filter((time) => time <= Date.now() / 1000);

  const TypeValue = query.MetricNames.map((MetricName) => {
    const flux = MetricName.replace('Bandwidth', 'Flux').replace('bandwidth', 'flux');
    const scale = zones * WEIGHTS[flux]! * (flux === MetricName ? interval : 8);
    const Detail = times.map((Timestamp) => ({
      Timestamp,
      Value: Math.round(requestsPerSecond(Timestamp) * scale),
    }));
    const values = Detail.map(({ Value }) => Value);
    const Sum = values.reduce((sum, value) => sum + value, 0);
    return { MetricName, Sum, Max: Math.max(...values), Avg: Math.round(Sum / values.length), Detail };
  });
  return { TypeKey: '1250000000', TypeValue };
}
