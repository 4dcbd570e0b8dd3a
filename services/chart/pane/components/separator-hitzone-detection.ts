/** Where the pointer grips the line between two lanes. */
export {
  getSeparatorHitzone,
  topChannelIfInHitzone,
  yIsInSeparatorHitzone,
} from 'libs/varn-channels/layout/separator-hitzone';
