import {
  ALL_ZONES,
  L7_METRICS,
  ORIGIN_PULL_METRICS,
  type EdgeOneReportQuery,
  type EdgeOneTimingReport,
  type EdgeOneTopItem,
} from '@bridge/edgeone';
import { createTeoClient, type Teo } from './client';

type TimingAction = 'DescribeTimingL7AnalysisData' | 'DescribeTimingL7OriginPullData';
type TimingReply = Teo.DescribeTimingL7AnalysisDataResponse & Teo.DescribeTimingL7OriginPullDataResponse;

const numberOf = (value: unknown) => Number(value) || 0;

const scopeOf = ({ zoneIds = [ALL_ZONES], startTime, endTime }: EdgeOneReportQuery) => ({
  ZoneIds: zoneIds,
  StartTime: startTime,
  EndTime: endTime,
});

/** The sums add up over all records, while their points stay apart even where the times are equal. */
function parseTimingData<Metric extends string>(records: Teo.TimingDataRecord[], metrics: readonly Metric[]) {
  const entries = records.flatMap((record) => [
    ...(record.TypeValue ?? []),
    ...(record.FloatTypeValue ?? []),
  ]);
  const report = { summary: {}, series: {} } as EdgeOneTimingReport<Metric>;
  for (const metric of metrics) {
    const own = entries.filter(({ MetricName }) => MetricName === metric);
    report.summary[metric] = own.reduce<number>((sum, { Sum }) => sum + numberOf(Sum), 0);
    report.series[metric] = own
      .flatMap(({ Detail }) => Detail ?? [])
      .map(({ Timestamp, Value }) => ({ time: Timestamp!, value: numberOf(Value) }))
      .sort((a, b) => a.time - b.time);
  }
  return report;
}

const timingReport =
  <Metric extends string>(action: TimingAction, metrics: readonly Metric[]) =>
  async (credentialId: number, query: EdgeOneReportQuery) => {
    const client = await createTeoClient(credentialId);
    const reply: TimingReply = await client[action]({ ...scopeOf(query), MetricNames: [...metrics] });
    return parseTimingData(reply.TimingDataRecords ?? reply.Data ?? [], metrics);
  };

export const getBillingData = timingReport('DescribeTimingL7AnalysisData', L7_METRICS);
export const getOriginPullData = timingReport('DescribeTimingL7OriginPullData', ORIGIN_PULL_METRICS);

export async function getTopAnalysisData(
  credentialId: number,
  query: EdgeOneReportQuery,
  metric: string,
): Promise<EdgeOneTopItem[]> {
  const client = await createTeoClient(credentialId);
  const { Data } = await client.DescribeTopL7AnalysisData({ ...scopeOf(query), MetricName: metric });
  return (Data ?? [])
    .flatMap(({ DetailData }) => DetailData ?? [])
    .map(({ Key, Value }) => ({ name: Key ?? '', value: numberOf(Value) }));
}
