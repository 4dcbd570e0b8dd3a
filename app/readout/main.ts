import '../main/main.css';
import './readout-page';
