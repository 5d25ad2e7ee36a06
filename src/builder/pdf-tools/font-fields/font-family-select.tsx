import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { includesIgnoringSpaces } from '@/core/text/search-text'
import { positiveModulo } from '@/core/values/numbers'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { Loading } from '@/ui/kit/loading'
import { Popover } from '@/ui/kit/popover'
import { Select } from '@/ui/kit/select/select'
import { cx } from '@/ui/style/class-names'
import { INPUT, WIDE_INPUT } from '../form-fields/fields'
import { loadWebFonts, type WebFont } from '../web-fonts'
import { loadFontFace } from './font-faces'

const ROW_HEIGHT = 36
const MOST_ROWS = 7.5
const SEARCH_DELAY = 200

interface FontListProps {
  readonly value: string
  readonly onChoose: (family: string) => void
}

function FontRow({
  font,
  isChosen,
  isMarked,
  onChoose,
}: {
  readonly font: WebFont
  readonly isChosen: boolean
  readonly isMarked: boolean
  readonly onChoose: () => void
}) {
  useEffect(() => {
    void loadFontFace(font)
  }, [font])
  return (
    <Button
      size={null}
      role="option"
      aria-selected={isChosen}
      className={cx(
        'h-full w-full rounded-sm px-2.5 text-left text-sm hover:bg-back-200',
        isChosen && 'bg-back-300',
        isMarked && 'ring-2 ring-primary-500 ring-inset',
      )}
      style={{ fontFamily: `"${font.family}", sans-serif` }}
      onClick={onChoose}
    >
      <span className="truncate">{font.family}</span>
    </Button>
  )
}

function FontList({ value, onChoose }: FontListProps) {
  const [fonts, setFonts] = useState<readonly WebFont[]>()
  const [text, setText] = useState('')
  const [search, setSearch] = useState('')
  const [marked, setMarked] = useState(-1)
  const list = useRef<VirtualListHandle<WebFont>>(null)
  const searchSoon = useDebouncedCallback((next: string) => {
    setSearch(next)
    setMarked(-1)
  }, SEARCH_DELAY)
  useEffect(() => void loadWebFonts().then(setFonts), [])
  const found = useMemo(() => {
    if (!fonts || !search) return fonts ?? []
    const matches = fonts.filter(({ family }) => includesIgnoringSpaces({ string: family, substring: search }))
    const chosen = fonts.find(({ family }) => family === value)
    return chosen && !matches.includes(chosen) ? [...matches, chosen] : matches
  }, [fonts, search, value])

  function walk(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const font = found[marked]
    if (event.key === 'Enter' && font) onChoose(font.family)
    if (!step || found.length === 0) return
    event.preventDefault()
    const next = positiveModulo(marked + step, found.length)
    setMarked(next)
    list.current?.virtualizer.scrollToIndex(next)
  }
  if (!fonts) return <Loading className="mx-auto my-8" />
  return (
    <>
      <Input
        {...INPUT}
        autoFocus
        aria-label="Search fonts"
        placeholder="Search fonts"
        className="mb-1 h-8 w-full text-sm"
        value={text}
        onValueChange={(next) => {
          setText(String(next))
          void searchSoon(String(next))
        }}
        onKeyDown={walk}
      />
      <div style={{ height: ROW_HEIGHT * Math.min(MOST_ROWS, found.length) }}>
        <VirtualizedList
          items={found}
          _ref={list}
          estimateSize={() => ROW_HEIGHT}
          overscan={5}
          scrollerProps={{ role: 'listbox', 'aria-label': 'Fonts' }}
        >
          {({ item, virtualItem }) => (
            <FontRow
              font={item}
              isChosen={item.family === value}
              isMarked={virtualItem.index === marked}
              onChoose={() => onChoose(item.family)}
            />
          )}
        </VirtualizedList>
      </div>
    </>
  )
}

interface FontFamilySelectProps {
  readonly value: string
  readonly onChange: (family: string) => void
}

/** A font of the public list, each written in itself */
export function FontFamilySelect({ value, onChange }: FontFamilySelectProps) {
  const [isOpen, setIsOpen] = useState(false)
  const choose = (family: string) => {
    onChange(family)
    setIsOpen(false)
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <Select.Button {...WIDE_INPUT} aria-label="Font Family Select">
          {value || 'Select font'}
        </Select.Button>
      </Popover.Trigger>
      <Popover.Content align="start" className="w-72 p-1.5">
        <FontList value={value} onChoose={choose} />
      </Popover.Content>
    </Popover.Root>
  )
}
