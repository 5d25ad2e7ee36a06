import { Fragment, type ReactNode } from 'react'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { capitalizeFirst } from '@/core/values/text'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { cx } from '@/ui/style/class-names'
import { type ShortcutCategory, type ShortcutRow, shortcutRows } from './shortcut-rows'

const TITLES: Record<ShortcutCategory, string> = {
  viewportControls: 'Viewport Controls',
  documentNavigation: 'Document Navigation',
  annotations: 'Annotations',
  tabs: 'Tabs',
  pages: 'Pages',
  tools: 'Tools',
}

const COLUMNS: readonly { readonly color: string; readonly categories: readonly ShortcutCategory[] }[] = [
  { color: 'text-[#137a34] dark:text-[#5AE284]', categories: ['tools'] },
  { color: 'text-[#0b6a9c] dark:text-[#68CEFF]', categories: ['viewportControls', 'annotations'] },
  { color: 'text-[#7a35c9] dark:text-[#C190FF]', categories: ['documentNavigation', 'tabs', 'pages'] },
]

const Cap = ({ className, children }: { readonly className?: string | undefined; readonly children: ReactNode }) => (
  <kbd
    className={cx(
      'min-w-[1.3rem] rounded-md border border-fore-400 border-b-2 bg-back-200 px-1.5 py-0.5 text-center font-sans font-semibold text-xs capitalize',
      className,
    )}
  >
    {children}
  </kbd>
)

const Plus = () => <span className="text-fore-300 text-xs">+</span>

function Caps({ keys, action, isHeld, either = keys.length, color }: Omit<ShortcutRow, 'title'> & { color?: string }) {
  return (
    <span className="flex flex-wrap items-center justify-end gap-1">
      {keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && index <= either && <Plus />}
          <Cap className={color}>
            {isHeld && <span className="text-fore-200">hold </span>}
            {key}
          </Cap>
        </Fragment>
      ))}
      {action && (
        <>
          {keys.length > 0 && <Plus />}
          <Cap>{action}</Cap>
        </>
      )}
    </span>
  )
}

function Category({ name, color }: { readonly name: ShortcutCategory; readonly color: string }) {
  return (
    <section>
      <h3 className={cx('mb-2 ml-[50%] pl-2 font-semibold text-sm', color)}>{TITLES[name]}</h3>
      <dl className="flex flex-col gap-1.5">
        {shortcutRows(name).map(({ title, ...row }) => (
          <div key={title + row.keys.join()} className="grid grid-cols-2 items-center gap-4">
            <dd>
              <Caps {...row} color={color} />
            </dd>
            <dt className="text-sm">{capitalizeFirst(title)}</dt>
          </div>
        ))}
      </dl>
    </section>
  )
}

/** Every key that works, as this machine's keyboard names it */
export const ShortcutsSheet = () => (
  <Dialog.Content className="max-h-[85dvh] w-[1200px] p-5">
    <Dialog.Close className="absolute top-3 right-3" />
    <Dialog.Title className="flex flex-wrap items-center justify-center gap-3 px-8 font-semibold text-xl">
      <Caps keys={keyboardShortcuts.openShortcutsModal.getFormattedKeys()} />
      Keyboard shortcuts
    </Dialog.Title>
    <Dialog.Description className="sr-only">Keyboard shortcuts reference</Dialog.Description>
    <div className="mt-6 grid gap-x-4 gap-y-8 lg:grid-cols-3">
      {COLUMNS.map(({ color, categories }) => (
        <div key={color} className="flex flex-col gap-6">
          {categories.map((name) => (
            <Category key={name} name={name} color={color} />
          ))}
        </div>
      ))}
    </div>
  </Dialog.Content>
)
