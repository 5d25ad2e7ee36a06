import { selectIsCanvasHeaderCollapsed, toggleCanvasHeaderCollapsed } from '@/canvas/toolbox/collapsed-header'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'

/** In the corner of header and sidebar: leaves the whole window to the document, and brings them back. */
export function CollapseButton() {
  const isCollapsed = useStoreSelector(selectIsCanvasHeaderCollapsed)
  const label = isCollapsed ? 'Show header and sidebar' : 'Hide header and sidebar'
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      onClick={toggleCanvasHeaderCollapsed}
      className={cx(
        'dark absolute top-[32px] left-[32px] z-40 grid size-[22px] place-items-center rounded-full border-2 border-back-200 bg-back-100 text-fore-200 hover:text-fore-100',
        isCollapsed
          ? 'translate-x-[-120%] translate-y-[-120%] scale-105 transition-transform duration-300 ease-[cubic-bezier(0.2,1.2,0.75,1.2)]'
          : 'transition-transform duration-300 ease-in-out',
      )}
    >
      <QlIcon
        icon={ICON_DEFINITIONS.chevronRight}
        width={8}
        className={cx('transition-[rotate] duration-300', isCollapsed ? 'rotate-45' : 'rotate-225')}
      />
    </button>
  )
}
