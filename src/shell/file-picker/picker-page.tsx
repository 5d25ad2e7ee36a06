import { useMemo, useRef, useState } from 'react'
import { isAnonymousUser, signinAction } from '@/account/profile'
import { useSearchParam } from '@/core/navigation/browser-history'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { pluralize } from '@/core/values/text'
import { NO_SELECTION, type Selection, selectRange, toggleSelected } from '@/dashboard/document-list/selection'
import { DocumentSearch } from '@/dashboard/document-search'
import { Thumbnail } from '@/dashboard/late-parts'
import { DateFromNow } from '@/document-actions/details/dates'
import { type DocumentRecord, isDocumentDeleted } from '@/documents/store/document-records'
import { matchesSearch } from '@/documents/store/document-search'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LogoWatermark } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { ACTIVE_ENTRY, useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { cx } from '@/ui/style/class-names'
import { handOver, postPickerMessage } from './hand-over'

const ROW = 56

const lastUse = ({ openedAt, createdAt }: DocumentRecord) => Number(new Date(openedAt ?? createdAt ?? 0))

/** What can be attached, the latest first */
function useDocuments(text: string): readonly DocumentRecord[] {
  const entries = useStoreSelector(getDocumentEntries)
  return useMemo(() => {
    return Object.values(entries)
      .filter((document) => document.title && !document.accessRevoked && !document.isVirtual)
      .filter((document) => !isDocumentDeleted(document))
      .filter(matchesSearch(text.trim()))
      .sort((one, other) => lastUse(other) - lastUse(one))
  }, [entries, text])
}

const SignIn = ({ isBlock = false }: { readonly isBlock?: boolean }) => (
  <div
    className={cx(
      'flex animate-in items-center gap-3 fade-in-0',
      isBlock ? 'm-auto max-w-80 flex-col p-6 text-center' : 'mx-4 mb-3 rounded-lg border border-fore-500 p-3',
    )}
  >
    <div className="min-w-0 flex-1 text-sm">
      <p className="font-semibold">Log into your Quillory PDF account to access your files.</p>
      <p className="text-fore-200 text-xs">Connect all your PDF files from Quillory PDF for a seamless experience</p>
    </div>
    <Button {...MAIN_BUTTON} onClick={() => dispatch(signinAction())}>
      Log in with account
    </Button>
    {isBlock && <p className="text-fore-200 text-xs">Currently no documents</p>}
  </div>
)

interface ChoiceProps {
  readonly documents: readonly DocumentRecord[]
  readonly selection: Selection
  readonly setSelection: (change: (current: Selection) => Selection) => void
}

function Choice({ documents, selection, setSelection }: ChoiceProps) {
  const list = useRef<VirtualListHandle<DocumentRecord>>(null)
  const choose = (index: number, isRange = false) => {
    const id = documents[index]?.id
    if (!id) return
    const shown = documents.map((document) => document.id)
    setSelection((current) => (isRange ? selectRange(current, id, shown) : toggleSelected(current, id)))
  }
  const walk = useListWalk({
    count: documents.length,
    reveal: (index) => list.current?.virtualizer.scrollToIndex(index),
    press: choose,
    click: (index, { shiftKey }) => choose(index, shiftKey),
  })
  return (
    <VirtualizedList
      _ref={list}
      items={documents}
      estimateSize={() => ROW}
      getItemKey={(index) => documents[index]?.id ?? index}
      scrollerProps={{ ...walk.listProps, role: 'listbox', 'aria-label': 'Documents', 'aria-multiselectable': true }}
    >
      {({ item: document, virtualItem: { index } }) => {
        const isSelected = selection.ids.has(document.id)
        return (
          // biome-ignore lint/a11y: the list has the focus.
          <div
            {...walk.entryProps(index)}
            role="option"
            aria-selected={isSelected}
            className={cx(
              'mx-4 flex h-full cursor-pointer select-none items-center gap-3 border-fore-500 border-b px-2 text-sm',
              isSelected ? 'bg-ink-55' : 'hover:bg-back-200',
              ACTIVE_ENTRY,
            )}
          >
            <span
              className={cx(
                'flex size-4 shrink-0 items-center justify-center rounded-xs border',
                isSelected ? 'border-primary-500 bg-primary-500 text-white' : 'border-fore-400',
              )}
            >
              {isSelected && <QlIcon icon={ICON_DEFINITIONS.check} width={9} />}
            </span>
            <span className="flex w-10 shrink-0 justify-center">
              <Thumbnail document={document} size={40} />
            </span>
            <span className="min-w-0 flex-1 truncate font-medium">{document.title}</span>
            {lastUse(document) > 0 && (
              <span className="shrink-0 text-fore-200 text-xs">
                <DateFromNow date={lastUse(document)} />
              </span>
            )}
          </div>
        )
      }}
    </VirtualizedList>
  )
}

/** For mail programs: their add-on opens this page in a window, and gets the chosen documents as PDF files. */
export function PickerPage() {
  const isMail = useSearchParam('gmail') !== null
  const user = useStoreSelector(getCurrentUser)
  const isAnonymous = isAnonymousUser(user)
  const [text, setText] = useState('')
  const [selection, setSelection] = useState(NO_SELECTION)
  const documents = useDocuments(text)
  const count = selection.ids.size
  const picture = <UserAvatar user={user} isAnonymous={isAnonymous} size="xs" />
  return (
    <div className="flex size-full flex-col bg-back-100 text-fore-100">
      <header className="flex flex-wrap items-center gap-4 p-4">
        <div className="grow sm:grow-0">
          <h1 className="font-semibold text-lg">{isMail ? 'Attach files' : 'Select files'}</h1>
          <p className="text-fore-200 text-sm">Select PDFs from your Quillory PDF account</p>
        </div>
        <div className="order-last flex min-w-60 flex-1 sm:order-none">
          <DocumentSearch
            value={text}
            onChange={setText}
            results={documents.length}
            placeholder="Search for keywords or tags"
          />
        </div>
        {isAnonymous ? (
          <button
            type="button"
            aria-label="Log in with account"
            className="rounded-full"
            onClick={() => dispatch(signinAction())}
          >
            {picture}
          </button>
        ) : (
          picture
        )}
      </header>
      {isAnonymous && documents.length > 0 && <SignIn />}
      <main className="flex min-h-0 flex-1 flex-col">
        {documents.length > 0 && <Choice documents={documents} selection={selection} setSelection={setSelection} />}
        {documents.length === 0 && isAnonymous && !text && <SignIn isBlock />}
        {documents.length === 0 && !(isAnonymous && !text) && (
          <p className="m-auto text-fore-200 text-sm">{text ? 'No documents match' : 'Currently no documents'}</p>
        )}
      </main>
      <footer className="flex items-center gap-2 border-fore-500 border-t p-3">
        <a href="/" target="_blank" rel="noreferrer" className="mr-auto flex items-center gap-2 text-fore-200 text-xs">
          <LogoWatermark width={110} />
          {isMail && 'extension for your mail'}
        </a>
        <Button cta size="sm" className="text-sm" onClick={() => postPickerMessage({ action: 'onCancel' })}>
          Cancel
        </Button>
        <Button {...MAIN_BUTTON} disabled={count === 0} onClick={() => handOver(selection.ids)}>
          {isMail ? 'Attach' : 'Select'} {pluralize('file', Math.max(1, count))}
          {count > 1 && ` (${count})`}
        </Button>
      </footer>
    </div>
  )
}
