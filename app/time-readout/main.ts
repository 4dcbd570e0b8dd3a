import '../main/main.css';
import './time-readout-page';
