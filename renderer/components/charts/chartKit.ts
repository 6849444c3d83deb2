import {
  ArcElement,
  CategoryScale,
  Chart,
  Filler,
  Legend,
  LinearScale,
  LineElement,
  PointElement,
  Title,
  Tooltip,
} from 'chart.js';
import { cssVariable } from '@/lib/cssVariable';

// A chart draws only with the pieces that are registered. Import the components from here, and they are.
Chart.register(
  ArcElement,
  CategoryScale,
  Filler,
  Legend,
  LinearScale,
  LineElement,
  PointElement,
  Title,
  Tooltip,
);

// A canvas takes over nothing from the page around it.
Chart.defaults.font.family = cssVariable('--sans');
Chart.defaults.color = cssVariable('--text-dim');
Chart.defaults.borderColor = cssVariable('--hairline');

export { Doughnut, Line } from 'vue-chartjs';
