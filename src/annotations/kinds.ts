import type { AnnotationType } from './vocabulary'

/** What a markup has that people can read or change. */
export type KindFeature =
  /** Letters of its own. Their colour and size are its stroke's, and its line is the border around them. */
  | 'text'
  | 'stroke'
  /** Its line, or the border around it, can be dashed. */
  | 'dashes'
  | 'lineEnds'
  /** Its border can be a cloud. */
  | 'cloudBorder'
  | 'fill'
  /** It is measured, along its line or by what it surrounds, and says so in a caption. */
  | 'length'
  | 'area'
  /** Its only caption lies in its line or above. */
  | 'lineCaption'
  /** Each piece of its line has a caption, too. */
  | 'pieceCaptions'
  /** Words of the page */
  | 'markedText'
  | 'link'
  /** One colour for all that it shows */
  | 'tint'
  /** Other markups */
  | 'parts'

/** What the frame of a selected markup does to it */
interface FrameMoves {
  readonly translate: boolean
  readonly rotate: boolean
  /** "evenly" keeps the proportions; with "asText" only the sides change them, and make room for longer lines. */
  readonly scale: 'freely' | 'evenly' | 'asText' | false
}

/** What a click does to the only markup under it, besides selecting: the first one, or the second one in a row */
interface Opening {
  readonly by: 'click' | 'secondClick'
  readonly act: 'peel' | 'write' | 'follow'
}

interface Kind<Features extends readonly KindFeature[] = readonly KindFeature[]> {
  /** Its properties are shown and edited in this order. */
  readonly has: Features
  /** Points that can be dragged one by one. Of "free" ones, some can be added and removed. */
  readonly vertices: 'free' | 'fixed' | null
  /** What a selected markup is grasped by. Where there are two ways, the first one comes first. */
  readonly handles: 'frame' | 'vertices' | 'frameOrVertices' | 'verticesOrFrame'
  readonly frame: FrameMoves
  /** The `bounds` of a record: as they are on the page or in the markup's own space, or as they were given */
  readonly bounds: 'onPage' | 'own' | 'given'
  /** In a selection that is to be grouped: it joins, it makes that impossible, or it stays out. */
  readonly grouping: 'joins' | 'blocks' | 'staysOut'
  readonly opens: Opening | null
}

const kind = <const Features extends readonly KindFeature[]>(
  has: Features,
  vertices: Kind['vertices'],
  handles: Kind['handles'],
  frame: FrameMoves,
  bounds: Kind['bounds'],
  grouping: Kind['grouping'],
  opens: Opening | null,
): Kind<Features> => ({ has, vertices, handles, frame, bounds, grouping, opens })

const FREELY: FrameMoves = { translate: true, rotate: true, scale: 'freely' }
const EVENLY: FrameMoves = { translate: true, rotate: true, scale: 'evenly' }
const AS_TEXT: FrameMoves = { translate: true, rotate: true, scale: 'asText' }
const UPRIGHT: FrameMoves = { translate: true, rotate: false, scale: 'freely' }
const NOT: FrameMoves = { translate: false, rotate: false, scale: false }

const PEEL: Opening = { by: 'click', act: 'peel' }
const WRITE: Opening = { by: 'secondClick', act: 'write' }
const FOLLOW: Opening = { by: 'secondClick', act: 'follow' }

/** What can be done with each kind of markup. Those of the file are asked for the kind that they hold. */
// biome-ignore format: a table is read by its columns
const KINDS = {
  //                       has                                                         vertices handles            frame    bounds    grouping    opens
  ink:                 kind(['stroke'],                                                null,    'frame',           FREELY,  'own',    'joins',    null),
  tape:                kind(['fill'],                                                  null,    'frame',           FREELY,  'onPage', 'joins',    PEEL),
  line:                kind(['stroke', 'dashes', 'lineEnds'],                          'fixed', 'verticesOrFrame', FREELY,  'onPage', 'joins',    null),
  polyLine:            kind(['stroke', 'dashes'],                                      'free',  'verticesOrFrame', FREELY,  'onPage', 'joins',    null),
  rectangle:           kind(['stroke', 'dashes', 'cloudBorder', 'fill'],               'free',  'frameOrVertices', FREELY,  'onPage', 'joins',    null),
  ellipse:             kind(['stroke', 'dashes', 'fill'],                              null,    'frame',           FREELY,  'own',    'joins',    null),
  polygon:             kind(['stroke', 'dashes', 'cloudBorder', 'fill'],               'free',  'verticesOrFrame', FREELY,  'onPage', 'joins',    null),
  cloud:               kind(['stroke', 'dashes', 'fill'],                              null,    'frame',           FREELY,  'onPage', 'joins',    null),
  text:                kind(['text', 'stroke', 'dashes', 'fill'],                      null,    'frame',           AS_TEXT, 'given',  'joins',    WRITE),
  callout:             kind(['text', 'stroke', 'dashes', 'fill'],                      'fixed', 'frameOrVertices', UPRIGHT, 'onPage', 'blocks',   WRITE),
  length:              kind(['stroke', 'dashes', 'lineEnds', 'length', 'lineCaption'], 'fixed', 'vertices',        FREELY,  'onPage', 'blocks',   null),
  polyLength:          kind(['stroke', 'dashes', 'length', 'pieceCaptions'],           'free',  'vertices',        FREELY,  'onPage', 'blocks',   null),
  area:                kind(['stroke', 'dashes', 'fill', 'area'],                      'free',  'verticesOrFrame', FREELY,  'onPage', 'blocks',   null),
  rectangleArea:       kind(['stroke', 'dashes', 'fill', 'area'],                      'free',  'frameOrVertices', FREELY,  'onPage', 'blocks',   null),
  textHighlight:       kind(['fill', 'markedText'],                                    null,    'frame',           NOT,     'onPage', 'staysOut', null),
  textUnderline:       kind(['stroke', 'markedText'],                                  null,    'frame',           NOT,     'onPage', 'staysOut', null),
  textSquiggly:        kind(['stroke', 'markedText'],                                  null,    'frame',           NOT,     'onPage', 'staysOut', null),
  textStrike:          kind(['stroke', 'markedText'],                                  null,    'frame',           NOT,     'onPage', 'staysOut', null),
  hyperlink:           kind(['link', 'dashes'],                                        null,    'frame',           UPRIGHT, 'onPage', 'staysOut', FOLLOW),
  note:                kind([],                                                        null,    'frame',           FREELY,  'onPage', 'joins',    null),
  image:               kind([],                                                        null,    'frame',           EVENLY,  'own',    'joins',    null),
  snapshot:            kind(['tint'],                                                  null,    'frame',           FREELY,  'onPage', 'joins',    null),
  stamp:               kind(['parts'],                                                 null,    'frame',           FREELY,  'onPage', 'blocks',   null),
  documentReference:   kind([],                                                        null,    'frame',           NOT,     'onPage', 'joins',    null),
  documentDereference: kind([],                                                        null,    'frame',           NOT,     'onPage', 'joins',    null),
} satisfies Readonly<Record<AnnotationType, Kind>>

type MaybeType = string | null | undefined

/** Nothing for a markup whose content hasn't been fetched yet. */
export const kindOf = (type: MaybeType): Kind | undefined =>
  typeof type === 'string' && Object.hasOwn(KINDS, type) ? KINDS[type as keyof typeof KINDS] : undefined

/** The kinds that have one of the features */
type KindWith<Feature extends KindFeature> = {
  [Type in keyof typeof KINDS]: Feature extends (typeof KINDS)[Type]['has'][number] ? Type : never
}[keyof typeof KINDS]

function having<Feature extends KindFeature>(...features: readonly Feature[]) {
  const wanted: readonly KindFeature[] = features
  const found = Object.entries<Kind>(KINDS).filter(([, { has }]) => has.some((feature) => wanted.includes(feature)))
  const types = new Set<MaybeType>(found.map(([type]) => type))
  return (type: MaybeType): type is KindWith<Feature> => types.has(type)
}

export type TextType = KindWith<'text'>
type LengthType = KindWith<'length'>
export type AreaType = KindWith<'area'>
export type MeasurementType = LengthType | AreaType
export type TextMarkupType = KindWith<'markedText'>

export const isTextType = having('text')
export const isLengthType = having('length')
export const isAreaType = having('area')
export const isMeasurementType = having('length', 'area')
export const isTextMarkupType = having('markedText')
