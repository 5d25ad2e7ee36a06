import { GridView } from '@/canvas/pages/page-grids'
import { useStoreSelector } from '@/core/store/access'
import { PAGE_TEMPLATE_CATEGORIES, PAGE_TEMPLATES } from '@/documents/store/page-templates'
import { getGrid, setGrid } from '@/documents/store/viewer-state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { messageText, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { ControlPopover, type ControlProps } from './control-popover'

const PREVIEW_WIDTH = 82

function GridPicker() {
  const current = useStoreSelector(getGrid)
  return (
    <div className="flex max-h-[620px] flex-col gap-4 overflow-y-auto p-4 text-2xs">
      {PAGE_TEMPLATE_CATEGORIES.map((category) => (
        <section key={category}>
          <h3 className="mb-2 text-sm font-semibold">{translate(`templates.grid.${category}.title`)}</h3>
          <div className="grid grid-cols-5 gap-3 max-sm:grid-cols-3">
            {PAGE_TEMPLATES[category].items.map((name) => (
              <button
                key={name}
                type="button"
                aria-pressed={current === name}
                className="flex flex-col items-center gap-1.5 rounded-md"
                onClick={() => void setGrid(name)}
              >
                <GridView
                  grid={name}
                  width={PREVIEW_WIDTH}
                  className={cx(
                    'overflow-hidden rounded-sm bg-white ring-2',
                    current === name ? 'ring-lime-500' : 'ring-transparent',
                  )}
                />
                <span className="w-20 text-center">{translate(`templates.grid.${name}`)}</span>
              </button>
            ))}
          </div>
        </section>
      ))}
    </div>
  )
}

/** Lays the lines of a paper over all pages. */
export function GridSettingButton(props: ControlProps) {
  const grid = useStoreSelector(getGrid)
  const isOn = grid !== null && grid !== 'Blank'
  return (
    <ControlPopover
      {...props}
      name="overlay"
      isInert={props.open !== null && props.open !== 'overlay'}
      label={messageText('canvas.grid')}
      icon={<QlIcon icon={ICON_DEFINITIONS.gridOverlay} width={16} className={isOn ? 'text-primary-500' : ''} />}
    >
      <GridPicker />
    </ControlPopover>
  )
}
