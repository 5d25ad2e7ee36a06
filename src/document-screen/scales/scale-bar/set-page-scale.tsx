import type { ReactNode } from 'react'
import type { PageKey } from '@/core/values/document-keys'
import { openScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Tooltip } from '@/ui/kit/tooltip'

interface SetPageScaleProps extends ButtonProps {
  readonly tooltip?: ReactNode
  readonly pageKey: PageKey
}

/** Asks for the scale of the page. */
export const SetPageScale = ({ tooltip = 'Set page scale', pageKey, ...button }: SetPageScaleProps) => (
  <Tooltip size="xs" content={tooltip}>
    <Button size={null} {...button} onClick={() => openScaleBanner({ pageId: pageKey.pageId })} />
  </Tooltip>
)
