import { type KeyboardShortcut, defineShortcut as key } from '@/core/keyboard/keys'
import type { ToolId } from './tool-catalogue'

interface ToolTraits {
  readonly shortcuts: readonly KeyboardShortcut[]
  /** A click selects or erases: what it would find lights up under the pointer. */
  readonly finds: boolean
  /**
   * Shows the point that a press would snap to: "onDemand" with Shift or near a point that the tool offers itself. What is
   * measured must begin at the very point.
   */
  readonly snaps: 'always' | 'onDemand' | 'never'
  /** At the edge of the view, the paper moves on. Under a pen that would spoil the stroke. */
  readonly scrolls: boolean
  /** The panel of its properties, with a preview of what it will draw or without, or the markup library instead */
  readonly panel: 'preview' | 'plain' | 'library' | null
}

const tool = (
  shortcuts: ToolTraits['shortcuts'],
  finds: boolean,
  snaps: ToolTraits['snaps'],
  scrolls: boolean,
  panel: ToolTraits['panel'],
): ToolTraits => ({ shortcuts, finds, snaps, scrolls, panel })

/** How each tool behaves in the hand. What it draws with stands in the catalogue, what it does in `page-tools.tsx`. */
// biome-ignore format: a table is read by its columns
export const TOOL_TRAITS: Readonly<Record<ToolId, ToolTraits>> = {
  //                           shortcuts                   finds  snaps       scrolls  panel
  select:                 tool([key('v'), key('s')],       true,  'never',    true,    null),
  lassoSelect:            tool([],                         false, 'onDemand', true,    null),
  textSelect:             tool([],                         false, 'never',    true,    null),
  eraserSelect:           tool([],                         true,  'never',    true,    null),
  ink:                    tool([key('p')],                 false, 'never',    false,   'preview'),
  highlighter:            tool([key('h')],                 false, 'never',    false,   'preview'),
  tape:                   tool([],                         false, 'onDemand', false,   'preview'),
  laserPointer:           tool([],                         false, 'onDemand', true,    null),
  eraser:                 tool([key('z')],                 true,  'never',    false,   null),
  line:                   tool([key('l')],                 true,  'onDemand', true,    'preview'),
  arrow:                  tool([key('a')],                 true,  'onDemand', true,    'preview'),
  polyLine:               tool([key('n', 'shift')],        true,  'onDemand', true,    'preview'),
  rectangle:              tool([key('r')],                 true,  'onDemand', true,    'preview'),
  ellipse:                tool([key('e')],                 true,  'onDemand', true,    'preview'),
  polygon:                tool([key('p', 'shift')],        false, 'onDemand', true,    'preview'),
  cloud:                  tool([key('c')],                 true,  'onDemand', true,    'preview'),
  text:                   tool([key('t')],                 false, 'never',    true,    'preview'),
  callout:                tool([key('q')],                 true,  'onDemand', true,    'preview'),
  textHighlight:          tool([],                         false, 'never',    true,    'preview'),
  textUnderline:          tool([],                         false, 'never',    true,    'preview'),
  textSquiggly:           tool([],                         false, 'never',    true,    'preview'),
  textStrike:             tool([],                         false, 'never',    true,    'preview'),
  textCleaner:            tool([],                         false, 'onDemand', true,    'preview'),
  calibration:            tool([],                         false, 'always',   true,    'plain'),
  length:                 tool([key('l', 'alt', 'shift')], false, 'always',   true,    'preview'),
  perimeter:              tool([key('p', 'alt', 'shift')], false, 'onDemand', true,    'preview'),
  polyLength:             tool([key('q', 'alt', 'shift')], false, 'always',   true,    'preview'),
  area:                   tool([key('a', 'alt', 'shift')], false, 'always',   true,    'preview'),
  volume:                 tool([key('v', 'alt', 'shift')], false, 'always',   true,    'preview'),
  rectangleArea:          tool([],                         false, 'onDemand', true,    'preview'),
  note:                   tool([],                         false, 'never',    true,    null),
  image:                  tool([key('i')],                 false, 'never',    false,   'plain'),
  bookmark:               tool([],                         false, 'onDemand', false,   'plain'),
  imgFromCamera:          tool([],                         false, 'onDemand', true,    'preview'),
  hyperlink:              tool([key('h', 'shift')],        true,  'onDemand', true,    'preview'),
  audio:                  tool([],                         false, 'onDemand', true,    null),
  // Control on Apple platforms too, where Command and G step through the search.
  snapshot:               tool([key('g', 'ctrl')],         false, 'onDemand', true,    'plain'),
  signature:              tool([],                         false, 'onDemand', true,    'plain'),
  stamp:                  tool([],                         false, 'never',    true,    'plain'),
  snaplessLine:           tool([],                         false, 'onDemand', true,    'preview'),
  snaplessBackwardsArrow: tool([],                         false, 'onDemand', true,    'preview'),
  redaction:              tool([],                         false, 'onDemand', true,    null),
  pan:                    tool([],                         true,  'never',    false,   null),
  markupLibrary:          tool([],                         false, 'onDemand', true,    'library'),
  pin:                    tool([],                         false, 'onDemand', true,    'preview'),
}
