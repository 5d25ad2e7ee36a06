import { isFirefox } from '@/core/platform/platform'

/**
 * What can't be seen below many drawings, as the first of them. Browsers keep a picture for each group of drawings that lie
 * near each other, dozens of them for a page full of markups, and put them together anew at every frame. Where something
 * lies below all of them, it is one picture. Firefox keeps one anyway, and would only blend more of the page at every frame.
 */
export const GROUND = isFirefox()
  ? { display: 'none' }
  : { x: '-50%', y: '-50%', width: '200%', height: '200%', fill: 'transparent' }
