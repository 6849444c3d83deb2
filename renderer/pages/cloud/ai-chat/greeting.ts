interface Greeting {
  title: string;
  subtitle: string;
}

/** By the last hour that they are for, in the order of the day. */
const GREETINGS: [number, Greeting][] = [
  [11, { title: '早上好', subtitle: '新的一天，充满活力！有什么我可以帮你的？' }],
  [13, { title: '中午好', subtitle: '休息一下，喝杯咖啡吧。有什么我可以帮你的？' }],
  [18, { title: '下午好', subtitle: '保持专注，高效工作。有什么我可以帮你的？' }],
  [22, { title: '晚上好', subtitle: '今天过得怎么样？有什么我可以帮你的？' }],
];
const NIGHT: Greeting = {
  title: '夜深了，早点休息吧',
  subtitle: '还在忙碌吗？身体最重要。如果需要，我依然随时待命。',
};
const DAWN = 5;

export const greetingAt = (hour: number): Greeting =>
  (hour >= DAWN && GREETINGS.find(([last]) => hour <= last)?.[1]) || NIGHT;
