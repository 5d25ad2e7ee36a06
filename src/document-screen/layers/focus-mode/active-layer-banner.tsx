import type { ComponentProps, CSSProperties } from 'react'
import { getState, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { getLayer, getLayerDocumentId, type LayerRecord, STATIC_LAYERS } from '@/documents/store/layers'
import {
  getActiveLayerId,
  getIsLayerFocusMode,
  setHideAnnotations,
  showUsers,
  toggleLayerVisibility,
  whyUnseen,
} from '@/documents/store/viewer-state'
import { messageText } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { ACTIVE_LAYER_BANNER_HEIGHT } from '../../chrome-metrics'
import { LayerIcon, layerColor, Stripes } from '../layer-model/layer-look'
import { useLayersPermissions } from '../layer-model/layer-permissions'

interface ActiveLayerBannerModel {
  /** Whose layers apply; none in a combined view where no page has the focus */
  readonly layerDocumentId: string | undefined
  readonly layer: LayerRecord
  /** Why nothing can be drawn now */
  readonly whyNot: ReturnType<ReturnType<typeof whyUnseen>>
  readonly isFocusMode: boolean
}

/** What there is to say of the layer that is drawn on; nothing where that goes without saying. */
export function useActiveLayerBanner(
  documentKey: DocumentKey,
  focusedPageKey?: PageKey | null,
): ActiveLayerBannerModel | undefined {
  const layerDocumentId = getLayerDocumentId(documentKey, focusedPageKey)
  const { cannotWrite } = useLayersPermissions(documentKey)
  const activeLayerId = useStoreSelector(getActiveLayerId(documentKey))
  const layer = useStoreSelector(getLayer(layerDocumentId ?? '', activeLayerId))
  const whyNot = useStoreSelector(whyUnseen(focusedPageKey ?? documentKey))
  const isFocusMode = useStoreSelector(getIsLayerFocusMode)
  const isPlain = activeLayerId === STATIC_LAYERS.general.id && !whyNot && !isFocusMode
  return cannotWrite || !layer || isPlain ? undefined : { layerDocumentId, layer, whyNot, isFocusMode }
}

interface ActiveBannerProps extends ComponentProps<'button'> {
  readonly banner: ActiveLayerBannerModel | undefined
  /** Not while what is drawn would be hidden, which a click ends */
  readonly onClick: () => void
}

/** Names the layer that is drawn on, across the top of the pages. */
export function ActiveBanner({ banner, onClick, className, ...rest }: ActiveBannerProps) {
  if (!banner) return null
  const { layerDocumentId, layer, whyNot, isFocusMode } = banner
  const click = () => {
    if (whyNot === 'canvas.ownAreHidden') {
      setHideAnnotations(false)
      showUsers([getCurrentUserId(getState())])
    } else if (!whyNot) onClick()
    else if (layerDocumentId) toggleLayerVisibility(layerDocumentId, layer.id)
  }
  return (
    <button
      type="button"
      className={cx(
        'animate-in fade-in-0 slide-in-from-top-2 relative flex w-full items-center gap-3 overflow-hidden pr-4 text-sm text-white shadow-sm duration-200',
        'focus-visible:-outline-offset-2 focus-visible:outline-white',
        whyNot ? 'bg-shade-500 dark:bg-back-400' : 'bg-(--layer)',
        className,
      )}
      style={{ height: ACTIVE_LAYER_BANNER_HEIGHT, '--layer': layerColor(layer) } as CSSProperties}
      onClick={click}
      {...rest}
    >
      {isFocusMode && <Stripes />}
      <span className="relative flex h-full shrink-0 items-center gap-2 overflow-hidden bg-black/15 px-3 font-medium">
        {isFocusMode && <Stripes />}
        <LayerIcon size={14} />
        {layer.isPrivate ? 'Private' : 'Public'} layer
      </span>
      <span className="relative min-w-0 flex-1 truncate text-center">
        {whyNot ? (
          messageText(whyNot)
        ) : (
          <>
            <span className="max-lg:hidden">{isFocusMode ? 'Currently focusing on' : 'Currently annotating on'} </span>
            <b className="font-semibold">{layer.label}</b>
          </>
        )}
      </span>
      {layer.isPrivate && !whyNot && (
        <span className="relative shrink-0 text-xs max-lg:hidden">
          {layer.id === STATIC_LAYERS.personal.id
            ? 'Annotations you add are only visible to you'
            : 'Annotations you add are only visible to users with access to this layer'}
        </span>
      )}
    </button>
  )
}
