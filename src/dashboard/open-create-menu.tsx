import { Slot } from 'radix-ui'
import { type ReactNode, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { getIsCurrentUserAnonymous, redirectWith, signinAction } from '@/account/profile'
import { setUserSettingAction } from '@/account/settings-changes'
import { openNewDocumentDialog, openNotebook } from '@/builder/new-document/open-dialog'
import { openToolDialog } from '@/builder/open-tool-dialog'
import { openQuickTool } from '@/builder/quick-tools'
import { takeSearchParam } from '@/core/navigation/browser-history'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { OpenButton } from '@/document-actions/open-button'
import { CloudStorage } from '@/integrations/cloud-drives/storage-panel'
import { isAutoUploadOn } from '@/sync/local-documents'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Drawer } from '@/ui/kit/dialog/drawer'
import { Popover } from '@/ui/kit/popover'
import { type MessageKey, T, translate } from '@/ui/messages/lookup'

interface ItemProps {
  readonly icon: IconDefinition
  readonly text: string
}

const ItemContent = ({ icon, text }: ItemProps) => (
  <>
    <QlIcon icon={icon} width={22} className="shrink-0 text-ink-400 dark:text-ink-300" />
    <span className="min-w-0 text-left">
      <span className="block text-sm font-semibold">{translate(`submenu.section.${text}.title` as MessageKey)}</span>
      <span className="block text-xs font-normal text-fore-200">
        {translate(`submenu.section.${text}.description` as MessageKey)}
      </span>
    </span>
  </>
)

const ITEM = 'mx-1 w-[calc(100%-0.5rem)] justify-start gap-3 rounded-lg px-3 py-2 hover:bg-back-200'

const Item = ({ onClick, ...content }: ItemProps & { readonly onClick: () => unknown }) => (
  <Button size={null} className={ITEM} onClick={onClick}>
    <ItemContent {...content} />
  </Button>
)

const Section = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <section className="flex flex-col py-1">
    <h3 className="flex items-center gap-2 px-4 py-1 text-[11px] font-semibold text-fore-300 after:h-px after:flex-1 after:bg-fore-500">
      {translate(`submenu.section.${title}.title` as MessageKey)}
    </h3>
    {children}
  </section>
)

/** New documents go to the cloud by themselves; for guests, the way to an account. */
function AutoUpload({ isOn }: { readonly isOn: boolean }) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  function toggle() {
    if (!isGuest) return dispatch(setUserSettingAction('autoSync', !isOn))
    return dispatch(signinAction({ redirectData: redirectWith('syncOn') }))
  }
  const state = isOn ? 'on' : 'off'
  const autoUpload = <span className="text-ink-400 dark:text-ink-300">{translate('submenu.autoSync')}</span>
  return (
    <label className="flex items-center gap-3 border-b border-fore-500 bg-back-200 px-4 py-3">
      <span className="flex-1">
        <span className="block text-sm font-semibold">
          <T t={`submenu.autoSync.${state}.title`} autoUpload={autoUpload} />
        </span>
        <span className="block text-xs text-fore-200">{translate(`submenu.autoSync.${state}.description`)}</span>
      </span>
      <Switch size="sm" checked={isOn} onCheckedChange={toggle} />
    </label>
  )
}

function MenuBody({ close }: { readonly close: () => void }) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const isOn = useStoreSelector(isAutoUploadOn)
  const choose = (run: () => unknown) => async () => {
    await run()
    close()
  }
  return (
    <>
      <AutoUpload isOn={isOn} />
      <Section title="open">
        <OpenButton size={null} className={ITEM} onPicked={close}>
          <ItemContent icon={ICON_DEFINITIONS.openDocumentAlt} text="open.folder" />
        </OpenButton>
        <CloudStorage inert={!isOn && !isGuest} onDone={close} />
      </Section>
      <Section title="create">
        <Item icon={ICON_DEFINITIONS.newDocument} text="create.new" onClick={choose(() => openNewDocumentDialog())} />
        <Item icon={ICON_DEFINITIONS.list} text="create.notebookPaper" onClick={choose(openNotebook)} />
        <Item
          icon={ICON_DEFINITIONS.grid}
          text="create.other"
          onClick={choose(() => openNewDocumentDialog({ view: 'gridTemplates' }))}
        />
      </Section>
      <Section title="tools">
        <Item icon={ICON_DEFINITIONS.mergeAlt} text="tools.merge" onClick={choose(() => openQuickTool('merge'))} />
        <Item icon={ICON_DEFINITIONS.splitAlt} text="tools.split" onClick={choose(() => openQuickTool('split'))} />
        <Item icon={ICON_DEFINITIONS.add} text="tools.other" onClick={choose(() => openToolDialog())} />
      </Section>
    </>
  )
}

interface OpenCreateMenuProps {
  /** The button that opens it */
  readonly children: ReactNode
  /** Something was chosen. */
  readonly onDone?: () => void
}

/** All ways to begin: with a file of this device or of a drive, with an empty page, or with a tool */
export function OpenCreateMenu({ children, onDone }: OpenCreateMenuProps) {
  const [isOpen, setIsOpen] = useState(false)
  const { pathname } = useLocation()
  // The bar that it stands in stays while the screens change.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new place closes it
  useEffect(() => setIsOpen(false), [pathname])
  useEffect(() => {
    // What a sign-in has left in the address
    if (takeSearchParam('syncOn').length > 0) dispatch(setUserSettingAction('autoSync', true))
    if (takeSearchParam('openMenu').length > 0) setIsOpen(true)
  }, [])
  const isPhone = !useBreakpoint('md')
  const close = () => {
    setIsOpen(false)
    onDone?.()
  }
  if (isPhone) {
    return (
      <>
        <Slot.Root onClick={() => setIsOpen(true)}>{children}</Slot.Root>
        <Drawer open={isOpen} onClose={() => setIsOpen(false)} label="Open or create" className="overflow-y-auto">
          <MenuBody close={close} />
        </Drawer>
      </>
    )
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>{children}</Popover.Trigger>
      <Popover.Content align="end" className="w-80 max-w-full overflow-y-auto">
        <MenuBody close={close} />
      </Popover.Content>
    </Popover.Root>
  )
}
