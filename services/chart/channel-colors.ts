export { getDefaultChannelIndexTraceColorRGB, getEmptyChannelColor } from 'libs/color/channel-colors';
