import type { ReactNode } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getHideAnnotations, setHideAnnotations } from '@/documents/store/viewer-state'
import { Switch } from '@/ui/kit/checkbox-switch'
import { translate } from '@/ui/messages/lookup'

export function useAnnotationsVisibility() {
  const hideAnnotations = useStoreSelector(getHideAnnotations)
  return { hideAnnotations, toggle: () => void setHideAnnotations(!hideAnnotations) }
}

/** Over the pages while all markups are hidden: else somebody would wonder where they are. */
export function ToggleAnnotationsVisibility({ children }: { readonly children?: ReactNode }) {
  const { hideAnnotations, toggle } = useAnnotationsVisibility()
  if (!hideAnnotations) return null
  return (
    <label className="animate-in fade-in-0 slide-in-from-top-2 pointer-events-auto flex h-8 cursor-pointer items-center gap-3 rounded-md border border-fore-500 bg-back-100 px-3 text-xs text-fore-100 shadow-md duration-200">
      {translate('canvas.showAnnotations')}
      {children}
      <Switch size="sm" checked={false} onValueChange={toggle} />
    </label>
  )
}
