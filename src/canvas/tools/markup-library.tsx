import { useEffect } from 'react'
import { Z_ORDER_STEP } from '@/annotations/drawing-order'
import { type AnnotationRecord, mapAnnotationTree } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { useStoreSelector } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { addRecentMarkup } from '@/sync/markup-library/library-changes'
import { requireMarkups } from '@/sync/markup-library/library-sync'
import { getMarkup, type LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { placeUpright } from '../interaction/placing'
import { snapAndMap } from '../interaction/snapping/compute-snapping'
import { annotationSnapPoints } from '../interaction/snapping/snap-points'
import { snapValueOf } from '../interaction/snapping/snap-result'
import { useDragAndDrop, useQuickClick } from '../viewport/pointer-surface/playground'
import { Creation, type Drawn, type MarkupCreation, MIN_DRAG, useCreation } from './creation'
import { useHangingMarkups } from './hanging-markups'
import { type PageToolProps, usePageTool } from './tool-base'

type Markups = readonly AnnotationRecord[]

const TRANSLATION = { name: 'translate', modifiers: {}, matrix: IDENTITY_MATRIX } as const

/** New markups of the page that look as they were saved */
const drawSaved = ({ name, annotations }: LibraryMarkup, creation: MarkupCreation): Markups =>
  annotations.map(({ id: _id, zOrder: _order, ...look }, index) => {
    const drawn = creation.createAnnotation(look.geometry, { ...look, subject: name }, index)
    const { pageId, userId, turns } = drawn
    const onPage = mapAnnotationTree(drawn, (part) => ({ ...part, pageId, userId, turns }))
    return { ...onPage, zOrder: drawn.zOrder + index * Z_ORDER_STEP }
  })

/** A click places the chosen markup of the library; with a drag, it snaps to what lies around. */
export function MarkupLibraryTool(page: PageToolProps) {
  const used = usePageTool(page, { leaveEscape: true })
  const creation = useCreation(used)
  const { tool, surface, interaction } = used
  const markup = useStoreSelector(getMarkup(tool.markupId ?? ''))
  useEffect(() => requireMarkups(), [])

  const place = (at: PagePoint): Markups | null =>
    markup && page.canMarkup
      ? placeUpright(drawSaved(markup, creation), { at, turns: page.dimensions.turns, withProperties: true })
      : null
  const placeSnapped = (at: PagePoint): Drawn<Markups | null> => {
    const free = place(at)
    if (!free) return null
    const movingPoints = free.flatMap(annotationSnapPoints)
    return snapAndMap<Markups>((snapped) => {
      interaction.transform.setSnapping({ value: snapped })
      return free.map((annotation) => transformAnnotation(annotation, snapped.matrix))
    })({ ...interaction.state.snapping, movingPoints, transformation: TRANSLATION })
  }
  function save(drawn: Drawn<Markups | null>): void {
    const placed = snapValueOf(drawn)
    if (!placed || !markup) return void creation.onAnnotationCreate(null)
    const group = placed.length > 1 && { groupId: newId() }
    const grouped = placed.map((annotation) => ({ ...annotation, ...group }))
    creation.onAnnotationCreate(grouped, { noSelect: true }).catch(reportError)
    addRecentMarkup(markup.id)
  }

  useHangingMarkups(used, creation, place, markup)
  useDragAndDrop(
    surface,
    () => {
      let drawn: Drawn<Markups | null> = null
      return {
        move(at) {
          drawn = placeSnapped(at)
          creation.setCreation(drawn)
        },
        commit: () => save(drawn),
        cancel: () => save(null),
      }
    },
    { minDelta: MIN_DRAG },
  )
  useQuickClick(surface, (point) => (markup ? save(place(point)) : interaction.clickSelect(point, {})), {
    button: 'left',
    minDelta: MIN_DRAG,
  })
  return (
    <Creation tool={used} noIcon={markup !== null} noCustomCursor={markup ? 'none' : undefined} noCursorWhileDragging />
  )
}
