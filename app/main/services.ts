/** Every service of the program, in the alphabetical order of their folders: each joins the window as it loads. */
import '../region-generators/region-generator-entry';

import.meta.glob('../../services/*/*-service.{ts,tsx}', { eager: true });
