/**
 * All that a recording consists of. Whoever opens recordings imports this module once: without a part the recording opens all
 * the same, and lacks it.
 */
import 'libs/signal-calculation/supply-calculations';
import 'libs/varn-annotations/supply-annotations';
import 'libs/varn-delta/supply-delta';
import 'libs/varn-devices-ui/supply-stream-settings';
import 'libs/varn-regions/supply-regions';
import './supply-recordings';
