import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { LINE_END_SHAPES } from '@/annotations/geometry/line-ends'
import { IMPERIAL_IDENTITY, METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { STAMP_PRESETS } from '@/annotations/stamp-presets'
import { transformAnnotation } from '@/annotations/transform'
import type { AnnotationType, ReferenceType } from '@/annotations/vocabulary'
import { inkStrokeShape } from '@/canvas/tools/ink/pen-shape'
import { composeMatrices, quarterTurnMatrix, translationMatrix } from '@/core/geometry/matrices'
import { ellipsePath, parseSvgPath, pathToString } from '@/core/geometry/path-commands'
import { polygonsToPath } from '@/core/geometry/polygons'

export interface Sample {
  readonly name: string
  readonly annotation: AnnotationRecord
}

export interface SampleGroup {
  readonly title: string
  readonly samples: readonly Sample[]
}

const RED = '#E11D2E'

/** All samples lie on a page of 200 × 120 points, y up. */
function sample(name: string, draft: AnnotationDraft, path?: string): Sample {
  const look = { stroke: RED, fill: 'none', strokeWidth: 2, scale: METRIC_IDENTITY }
  const geometry = path ? parseSvgPath(path) : undefined
  return { name, annotation: normalizeAnnotation({ ...look, ...draft, geometry }) }
}

const RECTANGLE = 'M40 25L40 95L160 95L160 25Z'
const TRIANGLE = 'M30 25L100 100L170 40Z'
const WAVE = 'M25 60C50 120 70 0 100 60C130 120 150 0 175 60'
const QUADS = 'M30 90L170 90L170 74L30 74ZM30 60L120 60L120 44L30 44Z'
const ELLIPSE = pathToString(ellipsePath({ x: 40, y: 25 }, { x: 160, y: 95 }))
const FILLED = { fill: '#0F70B0', fillOpacity: 0.3 } as const
const box = (left: number, top: number, right: number, bottom: number) => ({ left, top, right, bottom })

const TAPE: AnnotationDraft = { type: 'tape', fill: '#f5c81c', fillOpacity: 1, strokeOpacity: 0, strokeWidth: 0 }

const STAMP: AnnotationDraft = {
  type: 'stamp',
  childAnnotations: [
    sample('', { type: 'rectangle', strokeWidth: 3 }, 'M40 40L40 80L160 80L160 40Z').annotation,
    sample('', {
      type: 'text',
      content: 'APPROVED',
      strokeWidth: 20,
      bounds: box(0, 0, 110, 23),
      matrix: [1, 0, 0, 1, 47, 48],
    }).annotation,
  ],
}

/** As the ink tool leaves them: the outline of what the pen swept, filled. */
const PENS = (
  [
    ['pen', { strokeWidth: 4 }],
    ['calligraphy', { strokeWidth: 8, penType: 'calligraphy' }],
    ['highlighter', { strokeWidth: 6, blendMode: 'multiply' }],
  ] as const
).map(([name, look]) => {
  const loops = Array.from({ length: 240 }, (_, i) => ({
    x: 45 + i * 0.45 - 22 * Math.sin(i / 16),
    y: 60 + 32 * Math.cos(i / 16),
  }))
  const path = polygonsToPath(inkStrokeOutline(loops, inkStrokeShape(look, 1)), undefined, true)
  return sample(name, { type: 'ink', fill: RED, fillOpacity: 1, strokeOpacity: 0, ...look }, pathToString(path))
})

const LINE_ENDS = Object.keys(LINE_END_SHAPES).map((style) => {
  const styles = { startStyle: style, endStyle: style } as Partial<AnnotationRecord>
  return sample(style, { type: 'line', strokeWidth: 3, ...styles }, 'M40 40L160 80')
})

const arrows = { startStyle: 'openArrow', endStyle: 'openArrow', strokeWidth: 1 } as const
const solid = { startStyle: 'closedArrow', endStyle: 'closedArrow', strokeWidth: 1 } as const

/** An eighth of an inch on paper is a foot. */
const EIGHTH_INCH = { factor: 96, unit: 'fractional_ft_in' } as const

const LENGTHS: readonly Sample[] = [
  sample('above', { type: 'length', ...arrows }, 'M30 60L170 60'),
  sample('inline', { type: 'length', ...arrows, captionPlacement: 'Inline' }, 'M30 60L170 60'),
  sample('on leader lines', { type: 'length', ...arrows, lengthOffset: 25 }, 'M30 30L170 50'),
  sample('below, closed arrows', { type: 'length', ...solid, lengthOffset: -25 }, 'M30 90L170 90'),
  sample('bars', { type: 'length', strokeWidth: 1, lengthOffset: 20 }, 'M30 40L170 40'),
  sample(
    'slashes',
    { type: 'length', startStyle: 'slash', endStyle: 'slash', strokeWidth: 1, lengthOffset: 20 },
    'M30 40L170 40',
  ),
  sample('right to left', { type: 'length', ...arrows }, 'M170 40L30 80'),
  sample('upwards', { type: 'length', ...arrows }, 'M100 10L100 110'),
  sample('downwards', { type: 'length', ...arrows }, 'M100 110L100 10'),
  sample('too short, open arrows', { type: 'length', ...arrows, lengthOffset: 15 }, 'M85 40L115 40'),
  sample('too short, closed arrows', { type: 'length', ...solid, lengthOffset: 15 }, 'M85 40L115 40'),
  sample('moved caption', { type: 'length', ...arrows, captionOffset: { x: 40, y: 35 } }, 'M20 40L180 40'),
  sample(
    'turned caption',
    { type: 'length', ...arrows, captionAngle: 0.6, captionPlacement: 'Inline' },
    'M20 60L180 60',
  ),
  sample(
    'with label and background',
    { type: 'length', ...arrows, captionLabel: 'Door', captionBackground: '#FFF3BF' },
    'M30 40L170 40',
  ),
  sample(
    'feet and inches',
    { type: 'length', ...arrows, scale: { ...IMPERIAL_IDENTITY, ...EIGHTH_INCH } },
    'M30 60L170 60',
  ),
  sample('hidden caption', { type: 'length', ...arrows, captionDisplay: 'Hide', lengthOffset: 15 }, 'M30 50L170 50'),
]

const BENT = 'M25 25L100 95L175 30'

/** Each is also written into a PDF file and read back by a test. */
const TYPES = {
  ink: [sample('ink', { type: 'ink', strokeWidth: 5 }, WAVE)],
  ellipse: [sample('ellipse', { type: 'ellipse', ...FILLED }, ELLIPSE)],
  rectangle: [
    sample('rectangle', { type: 'rectangle', strokeStyle: 2 }, RECTANGLE),
    sample('translucent', { type: 'rectangle', ...FILLED, strokeWidth: 12, strokeOpacity: 0.5 }, RECTANGLE),
  ],
  polygon: [
    sample('polygon', { type: 'polygon', ...FILLED, strokeWidth: 4 }, TRIANGLE),
    sample(
      'cloud with corners',
      { type: 'polygon', borderStyle: 1, strokeWidth: 1.5 },
      'M30 20L30 100L90 50L170 100L170 20Z',
    ),
    sample('inverted cloud', { type: 'polygon', borderStyle: 2, strokeWidth: 1 }, 'M40 25L160 25L160 95L40 95Z'),
  ],
  polyLine: [sample('polyLine', { type: 'polyLine' }, 'M25 30L70 95L120 30L175 95')],
  cloud: [
    sample('cloud', { type: 'cloud', strokeWidth: 1 }, RECTANGLE),
    sample('translucent cloud', { type: 'cloud', ...FILLED, strokeWidth: 4, strokeOpacity: 0.5 }, RECTANGLE),
    sample('mirrored cloud', { type: 'cloud', strokeWidth: 1, matrix: [-1, 0, 0, 1, 200, 0] }, RECTANGLE),
  ],
  line: [sample('line', { type: 'line', endStyle: 'openArrow' }, 'M30 30L170 90')],
  text: [
    sample('text', {
      type: 'text',
      content: 'Check the height of this wall before the ceiling is closed.',
      strokeWidth: 13,
      bounds: box(0, 0, 150, 62),
      matrix: [1, 0, 0, 1, 25, 30],
      tertiaryColor: RED,
      tertiarySize: 1,
      tertiaryOpacity: 1,
    }),
    sample('text, centred', {
      type: 'text',
      content: 'Fire door\nKeep closed',
      horizontalAlignment: 'Center',
      strokeWidth: 14,
      bounds: box(0, 0, 120, 36),
      matrix: [1, 0, 0, 1, 40, 42],
      tertiaryColor: RED,
      tertiarySize: 1,
      tertiaryOpacity: 1,
    }),
    sample('text, four scripts', {
      type: 'text',
      content: 'Height שלום\n寸法 を 確認\n치수 확인',
      strokeWidth: 15,
      bounds: box(0, 0, 150, 62),
      matrix: [0.97, 0.24, -0.24, 0.97, 30, 20],
    }),
    sample('text, letters of the machine', {
      type: 'text',
      content: 'مرحبا بالعالم 123\n检查墙壁 ✗\nहिन्दी a\u0308 soft\u00adly',
      strokeWidth: 15,
      bounds: box(0, 0, 150, 62),
      matrix: [0.97, 0.24, -0.24, 0.97, 30, 20],
    }),
  ],
  callout: [
    sample(
      'callout',
      { type: 'callout', content: 'Steel beam, see detail 4', strokeWidth: 11, tertiarySize: 1.5, tertiaryColor: RED },
      'M20 20L60 80L85 45L180 100',
    ),
  ],
  note: [
    sample('note', { type: 'note', fill: '#568080', fillOpacity: 1, strokeOpacity: 0, strokeWidth: 0 }, 'M100 60'),
    sample(
      'note, page turned once',
      { type: 'note', turns: 1, fill: '#568080', fillOpacity: 1, strokeWidth: 0 },
      'M100 60',
    ),
  ],
  textStrike: [sample('textStrike', { type: 'textStrike', strokeWidth: 1 }, QUADS)],
  textSquiggly: [sample('textSquiggly', { type: 'textSquiggly', strokeWidth: 1 }, QUADS)],
  textUnderline: [sample('textUnderline', { type: 'textUnderline', strokeWidth: 1 }, QUADS)],
  textHighlight: [
    sample('textHighlight', { type: 'textHighlight', fill: '#FFFF00', fillOpacity: 1, strokeWidth: 0 }, QUADS),
  ],
  hyperlink: [sample('hyperlink', { type: 'hyperlink', linkStyle: 1, stroke: '#0066D4' }, RECTANGLE)],
  stamp: [sample('stamp', STAMP), sample('faded stamp', { ...STAMP, opacity: 0.4 })],
  image: [sample('image', { type: 'image', fill: '#8896a8', fillOpacity: 0.3, strokeWidth: 0.5 }, RECTANGLE)],
  snapshot: [sample('snapshot', { type: 'snapshot', fill: '#8896a8', fillOpacity: 0.3, strokeWidth: 0.5 }, RECTANGLE)],
  tape: [sample('tape', TAPE, RECTANGLE), sample('peeled tape', { ...TAPE, isPeeled: true }, RECTANGLE)],
  length: LENGTHS,
  polyLength: [
    sample('inline', { type: 'polyLength', strokeWidth: 1 }, BENT),
    sample('above', { type: 'polyLength', strokeWidth: 1, segmentCaptionPlacement: 'Above' }, BENT),
    sample('upright', { type: 'polyLength', strokeWidth: 1, segmentCaptionPlacement: 'Upright' }, BENT),
    sample('sum only', { type: 'polyLength', strokeWidth: 1, segmentCaptionDisplay: 'Hide' }, BENT),
  ],
  area: [
    sample('area', { type: 'area', strokeWidth: 1, ...FILLED }, RECTANGLE),
    sample(
      'volume',
      {
        type: 'area',
        strokeWidth: 1,
        ...FILLED,
        depth: 30,
        depthUnit: 'mm',
        captionLabel: 'Pit',
        captionSectionVisibility: { perimeter: true, depth: true, wallArea: true, volume: true },
      },
      RECTANGLE,
    ),
    sample(
      'volume in feet',
      {
        type: 'area',
        strokeWidth: 1,
        ...FILLED,
        scale: { ...IMPERIAL_IDENTITY, ...EIGHTH_INCH },
        depth: 8.5,
        depthUnit: 'fractional_ft_in',
        captionSectionVisibility: { depth: true, volume: true },
      },
      RECTANGLE,
    ),
    sample('unfinished area', { type: 'area', strokeWidth: 1 }, 'M30 40L170 80Z'),
  ],
  rectangleArea: [sample('rectangleArea', { type: 'rectangleArea', strokeWidth: 1, ...FILLED }, RECTANGLE)],
} satisfies Readonly<Record<Exclude<AnnotationType, ReferenceType>, readonly Sample[]>>

const { length, polyLength, area, rectangleArea, ...unmeasured } = TYPES

const TURNED_TEXT = ([0, 1, 2, 3] as const).map((turns) =>
  sample(
    `callout, page turned ${turns}`,
    { type: 'callout', turns, content: 'Read me upright', strokeWidth: 10, tertiarySize: 1, tertiaryColor: RED },
    'M60 30L80 70L90 40L140 90',
  ),
)

// As the text tool places them: the box turns about its corner so that the text reads upright.
const TURNED_BOXES = ([0, 1, 2, 3] as const).map((turns) =>
  sample(`text, page turned ${turns}`, {
    type: 'text',
    turns,
    content: 'Turned with the page',
    strokeWidth: 12,
    bounds: box(-40, -14, 40, 14),
    matrix: composeMatrices(quarterTurnMatrix(turns), translationMatrix(100, 60)),
  }),
)

const TURNED_LENGTHS = ([0, 1, 2, 3] as const).map((turns) =>
  sample(`length, page turned ${turns}`, { type: 'length', turns, ...arrows }, 'M70 40L130 80'),
)

const STAMPS: readonly Sample[] = Object.values(STAMP_PRESETS).map(({ id, annotation }) => ({
  name: id.replace('stamp-preset-text-', '').replace(/ +/g, ' ').trim(),
  annotation: transformAnnotation(annotation, translationMatrix(40, 30)),
}))

export const SAMPLE_GROUPS: readonly SampleGroup[] = [
  { title: 'Types', samples: Object.values(unmeasured).flat() },
  { title: 'Pens', samples: PENS },
  { title: 'Line ends', samples: LINE_ENDS },
  { title: 'Lengths', samples: length },
  { title: 'Polylengths and areas', samples: [...polyLength, ...area, ...rectangleArea] },
  { title: 'Stamps', samples: STAMPS },
  { title: 'Turned pages', samples: [...TURNED_TEXT, ...TURNED_BOXES, ...TURNED_LENGTHS] },
]
