import { type FormEvent, type ReactElement, type SyntheticEvent, useEffect, useState } from 'react'
import { EMPTY_ARRAY, uniqueValues } from '@/core/values/lists'
import { joinList } from '@/core/values/text'
import { updateDocumentTagsAction } from '@/documents/operations/document-edits'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { Popover, type PopoverContentProps } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { messageError, messageRefusal } from '@/ui/toasts/toasts-slice'
import { uploadAndTell } from './upload'

const MOST_CHARACTERS = 50

type Tags = readonly string[]

/** What somebody has typed: the tags that are new, and those that the documents have already */
export function readTags(text: string, present: Tags): { readonly added: Tags; readonly repeated: Tags } {
  const typed = text.split(',').map((piece) => piece.trim().replace(/\s+/, ' ').toLowerCase())
  const known = new Set(present.map((tag) => tag.toLowerCase()))
  return {
    added: uniqueValues(typed.filter((tag) => tag && !known.has(tag))),
    repeated: present.filter((tag) => typed.includes(tag.toLowerCase())),
  }
}

const tagsOfAll = ([first, ...others]: readonly DocumentRecord[]): Tags =>
  (first?.tags ?? []).filter((tag) => others.every(({ tags }) => tags?.includes(tag)))

/** Whatever else has worked stays. */
function tellFailures(documents: readonly DocumentRecord[], failures: ReadonlyMap<string, unknown>, during: string) {
  if (failures.size === 0) return
  const titles = documents.filter(({ id }) => failures.has(id)).map(({ title }) => `"${title}"`)
  if (failures.size === documents.length) messageRefusal(during, failures.values().next().value)
  else messageError(`The tags of ${joinList(titles)} could not be changed. Try again later.`)
}

/** Milliseconds for which tags that are there already draw attention */
const REPEATED_TIME = 2000

function useRepeated(): [Tags, (tags: Tags) => void] {
  const [repeated, setRepeated] = useState<Tags>(EMPTY_ARRAY)
  useEffect(() => {
    if (repeated.length === 0) return
    const timer = setTimeout(() => setRepeated(EMPTY_ARRAY), REPEATED_TIME)
    return () => clearTimeout(timer)
  }, [repeated])
  return [repeated, setRepeated]
}

interface DocumentTagPillProps {
  readonly tag: string
  readonly isActive: boolean
  readonly isRepeated: boolean
  readonly disabled: boolean
  readonly onClick: () => void
}

const DocumentTagPill = ({ tag, isActive, isRepeated, ...rest }: DocumentTagPillProps) => (
  <Button
    size={null}
    aria-pressed={isActive}
    variant={isActive ? 'plain' : 'outline'}
    {...(isActive ? { color: 'cloud' } : { ghost: true })}
    className={cx(
      'min-h-6 max-w-full rounded-full px-2.5 text-left text-xs font-medium wrap-anywhere pointer-coarse:min-h-9 pointer-coarse:px-3.5',
      isRepeated && 'animate-flicker',
    )}
    {...rest}
  >
    {tag}
  </Button>
)

interface TagsFormProps {
  /** All that are known */
  readonly tags?: Tags | undefined
  readonly documents: readonly DocumentRecord[]
}

export function DocumentTagsForm({ tags = EMPTY_ARRAY, documents }: TagsFormProps) {
  const [text, setText] = useState('')
  const [isProcessing, setIsProcessing] = useState(false)
  const [repeated, setRepeated] = useRepeated()
  const selected = tagsOfAll(documents)

  const change = async (added: Tags, removed: Tags) => {
    setIsProcessing(true)
    const ids = documents.map(({ id }) => id)
    const failures = await updateDocumentTagsAction(ids, added, removed)
    tellFailures(documents, failures, added.length > 0 ? 'adding tag(s)' : 'removing tag')
    setIsProcessing(false)
    return failures.size === 0
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    event.stopPropagation()
    const typed = readTags(text, selected)
    if (typed.repeated.length > 0) setRepeated(typed.repeated)
    const tooLong = typed.added.find((tag) => tag.length > MOST_CHARACTERS)
    if (tooLong) {
      messageError(`Tag "${tooLong}" is too long (max ${MOST_CHARACTERS} characters)`)
      return
    }
    // The next one may be typed at once.
    setText('')
    if (typed.added.length === 0 || (await change(typed.added, []))) return
    // What could not be added comes back for another try.
    setText((now) => (now.trim() ? `${text}, ${now}` : text))
  }
  return (
    <form onSubmit={submit} noValidate>
      <h3 className="pr-8 font-semibold text-sm wrap-anywhere">
        {documents.length > 1 ? `Add Tags to ${documents.length} files` : documents[0]?.title}
      </h3>
      <div className="mt-3 flex items-center gap-2">
        <div className="relative flex-1">
          <QlIcon
            icon={ICON_DEFINITIONS.tag}
            width={14}
            className="pointer-events-none absolute top-1/2 left-2.5 z-10 -translate-y-1/2 text-fore-300"
          />
          <Input
            ghost
            variant="outline"
            size="sm"
            autoFocus
            autoComplete="off"
            aria-label="New tags"
            placeholder="Separate tags with commas"
            value={text}
            onValueChange={setText}
            className="w-full pl-8"
          />
        </div>
        <Button
          type="submit"
          plain
          color="primary"
          size={null}
          loading={isProcessing}
          aria-label="Add tags to document(s)"
          className="size-8 shrink-0 justify-center rounded-full pointer-coarse:size-10"
        >
          <QlIcon icon={ICON_DEFINITIONS.plus} width={14} />
        </Button>
      </div>
      <div className="-mx-0.5 mt-2.5 flex max-h-60 flex-wrap gap-1.5 overflow-y-auto p-0.5">
        {uniqueValues([...tags, ...selected]).map((tag) => {
          const isActive = selected.includes(tag)
          return (
            <DocumentTagPill
              key={tag}
              tag={tag}
              isActive={isActive}
              isRepeated={repeated.includes(tag)}
              disabled={isProcessing}
              onClick={() => void (isActive ? change([], [tag]) : change([tag], []))}
            />
          )
        })}
      </div>
    </form>
  )
}

async function uploadAll(documents: readonly DocumentRecord[]): Promise<void> {
  for (const document of documents) if (!isCloudDocument(document)) await uploadAndTell(document)
}

/** The server keeps the tags, for each person their own. */
const UploadFirst = ({ documents }: Pick<TagsFormProps, 'documents'>) => (
  <>
    <p className="pr-8 text-sm">Tags are kept in the cloud. Upload what is only on this device to tag it.</p>
    <Button
      cta
      plain
      color="cloud"
      shape="pill"
      size="sm"
      className="mt-3 text-sm"
      onClick={() => uploadAll(documents)}
    >
      {translate('dashboard.tags.info.uploadToCloud.Button')}
    </Button>
  </>
)

/** What lies beneath, a row of a list for one, must not hear of it: it would open, or show its menu. */
const stop = (event: SyntheticEvent) => event.stopPropagation()
const prevent = (event: SyntheticEvent) => {
  event.stopPropagation()
  event.preventDefault()
}

interface AddTagsProps
  extends TagsFormProps,
    Pick<PopoverContentProps, 'side' | 'sideOffset' | 'align' | 'alignOffset'> {
  /** The button was pressed before this was there. */
  readonly defaultOpen?: boolean
  /** The button that opens it */
  readonly children: ReactElement
}

export function AddTagsToDocuments({
  documents,
  tags,
  side = 'bottom',
  sideOffset = 2,
  align = 'start',
  defaultOpen = false,
  children,
  ...place
}: AddTagsProps) {
  return (
    <Popover.Root defaultOpen={defaultOpen}>
      <Popover.Trigger asChild onClick={stop}>
        {children}
      </Popover.Trigger>
      <Popover.Content
        data-tags-popover
        aria-label="Tags"
        {...{ side, sideOffset, align }}
        {...place}
        className="w-100 p-4"
        onClick={stop}
        onPointerDown={stop}
        onDoubleClick={prevent}
        onContextMenu={prevent}
      >
        {documents.every(isCloudDocument) ? (
          <DocumentTagsForm documents={documents} tags={tags} />
        ) : (
          <UploadFirst documents={documents} />
        )}
        <Popover.Close asChild>
          <Button aria-label="Close" size={null} className="absolute top-2.5 right-2.5 size-8 justify-center">
            <QlIcon icon={ICON_DEFINITIONS.close} width={14} className="text-fore-300" />
          </Button>
        </Popover.Close>
      </Popover.Content>
    </Popover.Root>
  )
}
