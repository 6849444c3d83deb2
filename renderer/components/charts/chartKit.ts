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
import { themed } from './lineOptions';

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

// A canvas does not take the font of the page around it.
Chart.defaults.font.family = themed('--sans');

export { Doughnut, Line } from 'vue-chartjs';
