import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import { askToRename } from '@/document-actions/delete-and-rename'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { ProgressBarSkeleton } from '@/ui/kit/progress'
import { T, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { useMessagesBelow } from '@/ui/toasts/bars'
import type { QuickTool } from '../../quick-tools'
import { useBuilder } from '../builder-state'
import { askForNewPages } from '../insert-pages'
import type { GridSize } from '../layout/page-size-slider'
import { SelectionMenu } from '../layout/selection-menu'
import { getBuilderTitle } from '../outputs'
import { ModeSelector } from './mode-selector'
import { PagesMenu } from './pages-menu'
import { SplitControl } from './split-control'

/** Letters */
const LONGEST_TITLE = 150

function Title() {
  const { documentId, mode, pageIds } = useBuilder()
  const document = useStoreSelector(getDocumentById(documentId))
  const title = useStoreSelector(getBuilderTitle(documentId, mode))
  if (!document) return null
  return (
    <div className="min-w-0">
      <Button
        size={null}
        title={title}
        aria-label={`Rename "${title}"`}
        className="max-w-full gap-1.5 rounded-sm text-base leading-5 font-semibold text-fore-100"
        onClick={() => askToRename({ ...document, title }, LONGEST_TITLE)}
      >
        <span className="truncate">{title}</span>
        <QlIcon icon={ICON_DEFINITIONS.edit} width={12} className="shrink-0 text-fore-200" />
      </Button>
      <p className="text-2xs leading-4 text-fore-200 tabular-nums">
        <T t="builder.document.pagesCount" isPlural={pageIds.length !== 1} count={pageIds.length} />
      </p>
    </div>
  )
}

/** Shows all pages one by one, or each range as a stack. */
function ExpandButton() {
  const { cards, stacks, pageIds, setExpanded } = useBuilder()
  const isAllExpanded = cards.length === pageIds.length
  return (
    <IconButton
      label={translate(isAllExpanded ? 'builder.action.collapse' : 'builder.action.expand')}
      whyNot={stacks.length === pageIds.length ? 'No pages belong together' : undefined}
      onClick={() => (isAllExpanded ? setExpanded.clear() : setExpanded.addAll(pageIds))}
    >
      <span className="flex items-center gap-0.5">
        <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={6} className={isAllExpanded ? undefined : 'rotate-180'} />
        <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={6} className={isAllExpanded ? 'rotate-180' : undefined} />
      </span>
    </IconButton>
  )
}

interface HeaderProps extends GridSize {
  readonly hasAddControl: boolean
  readonly setHasAddControl: (isOn: boolean) => void
  readonly onToolChange: (mode: QuickTool) => void
  /** Pages lie under its edge. */
  readonly hasShadow: boolean
}

/** Above the pages: what is being built, and how it is shown */
export function Header(props: HeaderProps) {
  const { hasAddControl, setHasAddControl, onToolChange, hasShadow, columnWidth, resize } = props
  const builder = useBuilder()
  const { mode } = builder
  const hasToolbarRoom = useBreakpoint('sm')
  const isWide = useBreakpoint('md')
  return (
    <div
      ref={useMessagesBelow()}
      className={cx(
        'relative z-10 flex shrink-0 items-center gap-2 px-4 py-2 transition-shadow max-sm:gap-1 max-sm:px-3',
        hasShadow && 'elevation-sm [clip-path:inset(0_0_-16px_0)]',
      )}
    >
      {builder.isBusy && <ProgressBarSkeleton className="absolute inset-x-0 top-0 rounded-none" />}
      <div className="min-w-0 flex-1">
        <Title />
      </div>
      {mode === 'split' ? (
        <SplitControl />
      ) : (
        <label className="flex cursor-pointer items-center gap-2 text-2xs whitespace-nowrap text-fore-200 max-md:hidden">
          Show <b className="-mx-1 font-semibold">Add page</b> control
          <Switch size="sm" checked={hasAddControl} onValueChange={setHasAddControl} />
        </label>
      )}
      {!hasToolbarRoom && mode !== 'split' && <SelectionMenu />}
      <ModeSelector onToolChange={onToolChange} />
      {isWide ? (
        <>
          <Button
            outline
            size={null}
            className="h-control rounded-md border-fore-400 px-2 text-xs font-medium whitespace-nowrap"
            onClick={() => askForNewPages(builder)}
          >
            Insert page
          </Button>
          <ExpandButton />
        </>
      ) : (
        <PagesMenu {...{ columnWidth, resize }} />
      )}
    </div>
  )
}
