import { getMeasurementUnit } from '@/account/settings'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { getToolAnnotationStyle, type ToolSettings } from '@/annotations/tool-styles'
import { UnexpectedError } from '@/core/errors'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { nextZOrder } from '@/documents/annotations/collection'
import { STATIC_LAYERS } from '@/documents/store/layers'
import { getPageById } from '@/documents/store/pages-slice'
import { getActiveLayerId, whyUnseen } from '@/documents/store/viewer-state'
import { translate } from '@/ui/messages/lookup'
import { messageInfo } from '@/ui/toasts/toasts-slice'

/** The layer that new markups of a page go to; none stands for "General". */
export const selectTargetLayerId =
  (pageKey: PageKey) =>
  (state: RootState): string | null => {
    const layerId = getActiveLayerId(pageKey)(state)
    return layerId === STATIC_LAYERS.general.id ? null : layerId
  }

/** Whether markups may come onto the page now. If they wouldn't be seen there, the user is told. */
export function canTakeMarkups(pageKey: PageKey): boolean {
  const reason = whyUnseen(pageKey)(getState())
  if (!reason) return true
  messageInfo(translate(reason))
  return false
}

interface AnnotationBaseOptions {
  readonly tool?: ToolSettings | null | undefined
  readonly pageId: PageKey
  readonly userId: string
  readonly dimensions: Pick<PageDimensions, 'turns'>
  readonly getLayerId: () => string | null
  readonly getAnnotationId: (index: number) => string
  readonly getPageAnnotationsNewOrder: (pageKey: PageKey) => number
}

/** What all new markups of a tool on a page begin with. */
export const createAnnotationBase =
  ({ tool, pageId: pageKey, userId, dimensions, ...get }: AnnotationBaseOptions) =>
  (index: number) => ({
    id: get.getAnnotationId(index),
    ...(tool && getToolAnnotationStyle(tool, getMeasurementUnit(getState()))),
    pageId: pageKey.pageId,
    userId,
    turns: dimensions.turns,
    zOrder: get.getPageAnnotationsNewOrder(pageKey),
    layerId: get.getLayerId(),
  })

/** The fields of one new markup of the current user; a tool adds its style. */
export function createAnnotationBaseForPage(pageKey: PageKey, overrides: Partial<AnnotationBaseOptions> = {}) {
  const state = getState()
  const dimensions = getPageById(pageKey.pageId)(state)?.dimensions
  if (!dimensions) throw new UnexpectedError('Page dimensions not found').withData({ pageKey })
  return createAnnotationBase({
    pageId: pageKey,
    userId: getCurrentUserId(state),
    dimensions,
    getLayerId: () => selectTargetLayerId(pageKey)(state),
    getAnnotationId: newId,
    getPageAnnotationsNewOrder: (key) => nextZOrder(key)(state),
    ...overrides,
  })(0)
}

type StrokeAndFill = Partial<
  Pick<AnnotationRecord, 'stroke' | 'strokeOpacity' | 'strokeWidth' | 'fill' | 'fillOpacity'>
>

/** For lines that are drawn as filled outlines. */
export const strokeAsFill = (
  { stroke, strokeOpacity, strokeWidth, fill, fillOpacity }: StrokeAndFill,
  keepStroke = false,
) => ({
  fill: strokeOpacity ? stroke : fill,
  fillOpacity: strokeOpacity || fillOpacity,
  stroke: null,
  strokeOpacity: 0,
  strokeWidth: keepStroke ? strokeWidth : 0,
})
