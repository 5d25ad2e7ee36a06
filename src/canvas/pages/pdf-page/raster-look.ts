import { useEffect, useMemo, useState } from 'react'
import { getUserSetting } from '@/account/settings'
import { sortAnnotations } from '@/annotations/drawing-order'
import { type AnnotationRecord, followsPageScale, isOnlyInFile, isReferenceAnnotation } from '@/annotations/records'
import { memoizeLast, throttle } from '@/core/async/calls'
import { type QuarterTurns, quarterTurnsToDegrees } from '@/core/geometry/angles'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import { shallowEqualArrays } from '@/core/values/lists'
import { stringHashBase36 } from '@/core/values/text'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getLayersOfDocument, type LayerMap } from '@/documents/store/layers'
import { getPageScale } from '@/documents/store/page-scales'
import { getPageById } from '@/documents/store/pages-slice'
import { getActiveLayerId, getHiddenLayerIds, getIsLayerFocusMode } from '@/documents/store/viewer-state'
import type { LayerRenderOptions } from '@/pdf-worker/contract'
import { buildRasterLayers } from '@/pdf-worker/layers'
import type { RasterLook } from '../rasters/page-rasters'

declare global {
  interface WindowEventMap {
    /** In percent, while the user pulls the slider */
    documentViewerFocusOpacityChange: CustomEvent<number>
    documentViewerContentOpacityChange: CustomEvent<number>
  }
}

// ---- markups that are part of the picture ----

interface DrawnAnnotations {
  /** Null where the file's own are drawn as they are. */
  readonly records: readonly AnnotationRecord[] | null
  readonly hash: string
  /** There are others in the file, which are drawn as they are there. */
  readonly isPartial?: boolean
}

const AS_IN_FILE: DrawnAnnotations = { records: null, hash: '_' }

/** Whether a markup of the file lies elsewhere than there, or is hidden */
const isChanged = ({ matrix, isHidden }: AnnotationRecord): boolean =>
  isHidden === true || [0, 4, 5].some((index) => matrix[index] !== IDENTITY_MATRIX[index])

/** What makes the picture differ from the file; nothing for markups that are as they are there */
function hashFields(record: AnnotationRecord): object | undefined {
  const { id, matrix, isHidden, isFlattened, type } = record
  if (isFlattened || type !== 'documentReference') return { id }
  // Another record hides the file's own in favour of one that was changed, and goes on hiding it once that is deleted.
  return isOnlyInFile(record) && !isChanged(record) ? undefined : { id, matrix, isHidden }
}

const drawnByMap = new WeakMap<AnnotationMap, DrawnAnnotations>()
const partlyDrawn = new WeakMap<DrawnAnnotations, DrawnAnnotations>()

/** What was changed is known of all pages, the markups of the file only of those that somebody has looked at. */
function asPartial(drawn: DrawnAnnotations): DrawnAnnotations {
  if (!drawn.records) return drawn
  const partial = partlyDrawn.get(drawn) ?? { ...drawn, hash: `${drawn.hash}~`, isPartial: true }
  partlyDrawn.set(drawn, partial)
  return partial
}

/** Dissolved markups and those of the file; all others are drawn by the canvas, over the picture. */
export function selectDrawnAnnotations(map: AnnotationMap): DrawnAnnotations {
  const known = drawnByMap.get(map)
  if (known) return known
  const records = sortAnnotations(
    Object.values(map).filter((record) => record.isFlattened || isReferenceAnnotation(record)),
  )
  const fields = records.flatMap((record) => hashFields(record) ?? [])
  const drawn = fields.length > 0 ? { records, hash: stringHashBase36(JSON.stringify(fields)) } : AS_IN_FILE
  drawnByMap.set(map, drawn)
  return drawn
}

/** While the hand moves them, they are drawn where they go, and the picture leaves them out. */
const selectDrawnWithout = memoizeLast((map: AnnotationMap, lifted: readonly string[]): DrawnAnnotations => {
  const hidden = lifted.flatMap((id) => (map[id] ? [[id, { ...map[id], isHidden: true }]] : []))
  return selectDrawnAnnotations({ ...map, ...Object.fromEntries(hidden) })
})

const withoutNumbers = new WeakMap<AnnotationMap, AnnotationMap>()

/** Where a user has chosen a scale, the file's picture of what it measured has old numbers: the canvas draws that itself. */
function leaveOutMeasurements(map: AnnotationMap): AnnotationMap {
  const known = withoutNumbers.get(map)
  if (known) return known
  const measured = Object.values(map).filter(followsPageScale)
  const hidden = measured.map((record) => [record.id, { ...record, isHidden: true }])
  const result = hidden.length > 0 ? { ...map, ...Object.fromEntries(hidden) } : map
  withoutNumbers.set(map, result)
  return result
}

const getDrawnAnnotations =
  (pageKey: PageKey, lifted: readonly string[]) =>
  (state: RootState): DrawnAnnotations => {
    const document = getDocumentById(pageKey.documentId)(state)
    const page = getPageById(pageKey.pageId)(state)
    const stored = document && getPageAnnotationMap(state, pageKey)
    if (!stored) return AS_IN_FILE
    const map = getPageScale(state, pageKey.pageId)?.isChosen ? leaveOutMeasurements(stored) : stored
    const isLifted = lifted.some((id) => map[id]?.type === 'documentReference')
    const drawn = isLifted ? selectDrawnWithout(map, lifted) : selectDrawnAnnotations(map)
    const isComplete =
      page?.documentAnnotationsStatus === 'done' &&
      (!isCloudDocument(document) || page.cloudAnnotationsStatus === 'done')
    return isComplete ? drawn : asPartial(drawn)
  }

const NONE: readonly string[] = []

/** The markups that are being moved, scaled or turned */
function useLiftedIds(): readonly string[] {
  const [lifted, setLifted] = useState(NONE)
  useEffect(() => {
    const listener = ({ detail }: WindowEventMap['annotationsTransformation']) => {
      const ids = detail ? Object.keys(detail.annotationsIndexRecord) : NONE
      // Told at every frame, but hardly ever with others
      setLifted((before) => (shallowEqualArrays(before, ids) ? before : ids))
    }
    window.addEventListener('annotationsTransformation', listener)
    return () => window.removeEventListener('annotationsTransformation', listener)
  }, [])
  return lifted
}

// ---- layers ----

interface DrawnLayers {
  readonly options: LayerRenderOptions | null
  readonly hash: string
}

type LayersInView = Parameters<typeof buildRasterLayers>[1]

function describeLayers(
  layers: LayerMap | null,
  hiddenLayerIds: LayersInView['hiddenLayerIds'],
  isLayerFocusMode: boolean,
  activeLayerId: string,
  focusOpacity: number,
): DrawnLayers {
  const options = buildRasterLayers(layers, { hiddenLayerIds, isLayerFocusMode, activeLayerId, focusOpacity })
  return { options, hash: stringHashBase36(JSON.stringify([options])) }
}

/** All pages on the screen share the result. */
const describeLayersInView = memoizeLast(describeLayers)

const OPACITY_INTERVAL = 100

/** Per cent of their opacity that is left to the layers out of focus */
export function useFocusOpacity(): number {
  const setting = useStoreSelector(getUserSetting('canvasFocusLayerOpacity'))
  const [opacity, setOpacity] = useState(setting)
  useEffect(() => {
    const follow = throttle(setOpacity, OPACITY_INTERVAL, { eager: true })
    const listener = ({ detail }: CustomEvent<number>) => void follow(detail)
    window.addEventListener('documentViewerFocusOpacityChange', listener)
    return () => {
      window.removeEventListener('documentViewerFocusOpacityChange', listener)
      follow.cancel()
    }
  }, [])
  return opacity
}

// ---- all together ----

export interface DrawnLook {
  readonly look: RasterLook
  readonly annotations: readonly AnnotationRecord[] | null
  /** Markups of the file that aren't among these are drawn, too. */
  readonly includeReferenceAnnotations: boolean
  readonly layers: LayerRenderOptions | null
}

/** How a page is to be drawn now, as the store and the user's settings want it */
export function useDrawnLook(pageKey: PageKey, turns: QuarterTurns, contentColor: string | null): DrawnLook {
  const { documentId } = pageKey
  const drawn = useStoreSelector(getDrawnAnnotations(pageKey, useLiftedIds()))
  const focusOpacity = useFocusOpacity()
  const layers = useStoreSelector((state) =>
    describeLayersInView(
      getLayersOfDocument(documentId)(state),
      getHiddenLayerIds(documentId)(state),
      getIsLayerFocusMode(state),
      getActiveLayerId(pageKey)(state),
      focusOpacity,
    ),
  )
  const strokeThicknessScale = useStoreSelector(getUserSetting('documentStrokeThicknessScale'))
  const strokeIgnoreWeight = useStoreSelector(getUserSetting('documentStrokeIgnoreWeight'))
  return useMemo(
    () => ({
      look: {
        rotation: quarterTurnsToDegrees(turns),
        annotationsHash: drawn.hash,
        layersHash: layers.hash,
        strokeIgnoreWeight,
        strokeThicknessScale,
        contentColor,
      },
      annotations: drawn.records,
      includeReferenceAnnotations: drawn.isPartial === true,
      layers: layers.options,
    }),
    [turns, drawn, layers, strokeIgnoreWeight, strokeThicknessScale, contentColor],
  )
}

const NO_FOCUS = 100

/** How a page is drawn first once its document is opened: what is drawn before needn't be drawn again then. */
export function getFirstLook(state: RootState, pageKey: PageKey, turns: QuarterTurns): DrawnLook {
  const { documentId } = pageKey
  const drawn = getDrawnAnnotations(pageKey, NONE)(state)
  const hiddenLayerIds = getHiddenLayerIds(documentId)(state)
  const layers = describeLayers(getLayersOfDocument(documentId)(state), hiddenLayerIds, false, '', NO_FOCUS)
  return {
    look: {
      rotation: quarterTurnsToDegrees(turns),
      annotationsHash: drawn.hash,
      layersHash: layers.hash,
      strokeIgnoreWeight: getUserSetting('documentStrokeIgnoreWeight')(state),
      strokeThicknessScale: getUserSetting('documentStrokeThicknessScale')(state),
      contentColor: null,
    },
    annotations: drawn.records,
    includeReferenceAnnotations: drawn.isPartial === true,
    layers: layers.options,
  }
}
