import { useRef } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { FooterButton } from '@/ui/kit/footer-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { toggleOnlyPanel, useOpenPanels } from '../panels/panel-toggles'
import { SIDE_PANELS } from '../panels/side-panel-table'

/** The search has a button of its own, and the layers stand behind "More". */
const PANELS = (['pagesOverview', 'bookmark', 'annotationsHistory'] as const).flatMap((id) => {
  const { label, toggle } = SIDE_PANELS[id]
  return toggle ? { id, label, ...toggle } : []
})

/** Opens the panel that was open last. While one is open, it offers the others. */
export function PanelsButton() {
  const open = useOpenPanels()
  const active = PANELS.find(({ id }) => open.includes(id))
  const last = useRef(PANELS[0])
  if (active) last.current = active
  const shown = last.current
  if (!shown) return null
  const badge = (
    <span className="absolute top-1.5 left-1/2 ml-1 flex size-4 items-center justify-center rounded-full bg-black text-white">
      <QlIcon icon={active ? shown.openIcon : shown.icon} width={10} />
    </span>
  )
  const icon = ICON_DEFINITIONS.pagesSearch
  if (!active) {
    return (
      <FooterButton label="Panels" icon={icon} onClick={() => toggleOnlyPanel(shown.id)}>
        {badge}
      </FooterButton>
    )
  }
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <FooterButton label="Panels" icon={icon} className="text-fore-100">
          {badge}
        </FooterButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content side="top" align="center" sideOffset={8} list>
        {PANELS.map(({ id, label, icon: closed, openIcon }) => (
          <DropdownMenu.IconItem
            key={id}
            icon={id === active.id ? openIcon : closed}
            className={cx('min-h-10 text-sm', id === active.id ? 'font-semibold' : 'text-fore-200')}
            onSelect={() => toggleOnlyPanel(id)}
          >
            {label}
          </DropdownMenu.IconItem>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
