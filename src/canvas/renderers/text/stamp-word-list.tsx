import { type KeyboardEvent, type RefObject, useEffect, useId, useMemo, useRef, useState } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { getState } from '@/core/store/access'
import { toSearchText } from '@/core/text/search-text'
import { groupedBy } from '@/core/values/lists'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { offeredStampWords, type StampWord } from '../../toolbox/stamp-words'

const labelOf = ({ name }: StampWord) => translate(`canvas.dynamicContent.field.${name}`)
const groupOf = ({ name }: StampWord) => name.split('.', 1)[0] as 'author' | 'document' | 'date'

/** Two braces, and what is typed behind them to find a word */
const OPENING = /\{\{([\w. ]*)$/

const textBefore = ({ value, selectionStart, selectionEnd }: HTMLTextAreaElement) =>
  selectionStart === selectionEnd ? value.slice(0, selectionStart) : ''

/** What can stand for "{{" and what follows it, while the caret is there */
export function useStampWordList(area: RefObject<HTMLTextAreaElement | null>, pageId: string | null | undefined) {
  const [opening, setOpening] = useState<string | null>(null)
  const [chosen, setChosen] = useState(0)
  const closedAt = useRef<string>(undefined)
  const listId = useId()

  const words = useMemo(() => {
    if (opening === null) return []
    const wanted = toSearchText(opening.trim())
    return offeredStampWords(getState(), pageId).filter((word) =>
      [labelOf(word), word.name].some((text) => toSearchText(text).includes(wanted)),
    )
  }, [opening, pageId])

  useDocumentEvent('selectionchange', () => {
    const { current } = area
    const before = current && textBefore(current)
    const found = before ? OPENING.exec(before) : null
    // Whoever has closed the list goes on with braces of their own.
    const start = found && before?.slice(0, found.index)
    if (start !== closedAt.current) closedAt.current = undefined
    const next = found && closedAt.current === undefined ? (found[1] ?? '') : null
    if (next !== opening) setChosen(0)
    setOpening(next)
  })

  const isOpen = words.length > 0
  function close() {
    const before = area.current ? textBefore(area.current) : ''
    closedAt.current = before.replace(OPENING, '')
    setOpening(null)
  }
  function insert({ placeholder }: StampWord) {
    const { current } = area
    if (!current) return
    const end = current.selectionStart
    current.setSelectionRange(current.value.lastIndexOf('{{', end - 2), end)
    // Only a command leaves the field's own undo alone.
    document.execCommand('insertText', false, placeholder)
    setOpening(null)
  }

  return {
    /** Whether the key was for the list */
    takeKey({ key }: KeyboardEvent): boolean {
      if (!isOpen) return false
      const step = { ArrowDown: 1, ArrowUp: -1 }[key]
      const word = words[chosen]
      if (step) setChosen((chosen + step + words.length) % words.length)
      else if (key === 'Escape') close()
      else if ((key === 'Enter' || key === 'Tab') && word) insert(word)
      else return false
      return true
    },
    areaProps: {
      'aria-autocomplete': 'list',
      'data-takes-escape': isOpen || undefined,
      'aria-controls': isOpen ? listId : undefined,
      'aria-activedescendant': isOpen ? `${listId}${chosen}` : undefined,
    } as const,
    list: isOpen && (
      <Popover.Root open onOpenChange={close}>
        <Popover.Anchor virtualRef={area as RefObject<HTMLTextAreaElement>} />
        <Popover.Content
          side="bottom"
          align="start"
          className="w-96 p-1"
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          // The caret stays where it is.
          onMouseDown={(event) => event.preventDefault()}
        >
          <WordList {...{ listId, words, chosen, insert }} />
        </Popover.Content>
      </Popover.Root>
    ),
  }
}

interface WordListProps {
  readonly listId: string
  readonly words: readonly StampWord[]
  readonly chosen: number
  readonly insert: (word: StampWord) => void
}

function WordList({ listId, words, chosen, insert }: WordListProps) {
  const current = useRef<HTMLButtonElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen one stays in view
  useEffect(() => void current.current?.scrollIntoView({ block: 'nearest' }), [chosen])
  return (
    <>
      <p className="px-2 py-1 text-fore-200 text-xs">{translate('canvas.dynamicContent.description')}</p>
      <div role="listbox" id={listId} aria-label={translate('canvas.dynamicContent.title')}>
        {[...groupedBy(words, groupOf)].map(([group, members]) => (
          <fieldset
            key={group}
            aria-label={translate(`canvas.dynamicContent.group.${group}`)}
            className="m-0 min-w-0 border-0 p-0"
          >
            <div aria-hidden className="px-2 pt-2 pb-1 font-semibold text-fore-300 text-xs">
              {translate(`canvas.dynamicContent.group.${group}`)}
            </div>
            {members.map((word) => {
              const isChosen = word === words[chosen]
              return (
                <Button
                  key={word.name}
                  ref={isChosen ? current : undefined}
                  size={null}
                  role="option"
                  id={`${listId}${words.indexOf(word)}`}
                  aria-selected={isChosen}
                  tabIndex={-1}
                  onClick={() => insert(word)}
                  className={cx(
                    'flex min-h-7 w-full items-center justify-between gap-3 rounded-sm px-2 text-sm hover:bg-back-200 pointer-coarse:min-h-9',
                    isChosen && 'bg-back-300',
                  )}
                >
                  <span className="whitespace-nowrap">{labelOf(word)}</span>
                  <span className="truncate text-fore-200 text-xs">{word.value}</span>
                </Button>
              )
            })}
          </fieldset>
        ))}
      </div>
    </>
  )
}
