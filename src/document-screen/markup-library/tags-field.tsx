import { Combobox, ComboboxItem, ComboboxList, ComboboxProvider } from '@ariakit/react'
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { toSearchText } from '@/core/text/search-text'
import { uniqueValues } from '@/core/values/lists'
import { getMarkups, normalizeTag } from '@/sync/markup-library/saved-markups'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { LabelError } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { Popover } from '@/ui/kit/popover'
import { tagsOf } from './library-groups'

type Tags = readonly string[]

/** What can be added: all other tags, or those that contain what is typed */
function offeredTags(known: Tags, present: Tags, text: string): Tags {
  const others = known.filter((tag) => !present.includes(tag))
  const wanted = toSearchText(normalizeTag(text))
  return wanted ? others.filter((tag) => toSearchText(tag).includes(wanted)).toSorted() : others
}

const TagChip = ({ tag, onRemove }: { readonly tag: string; readonly onRemove: () => void }) => (
  <li className="flex max-w-full items-center gap-1 rounded-full bg-back-300 py-0.5 pr-1 pl-2.5 text-xs">
    <span className="truncate">{tag}</span>
    <Button aria-label={`Remove ${tag}`} size={null} className="size-5 justify-center rounded-full" onClick={onRemove}>
      <QlIcon icon={ICON_DEFINITIONS.close} width={8} />
    </Button>
  </li>
)

const ROW = 'flex min-h-control cursor-pointer items-center gap-2 rounded-sm px-2 text-xs data-active-item:bg-back-next'

interface TagsFieldProps {
  readonly value: Tags
  /**
   * Also with what is still being typed. Added when the field is left, it would push the form's button away from under
   * the pointer that presses it.
   */
  readonly onChange: (tags: Tags) => void
  readonly error: string | undefined
}

/** The tags of one markup, chosen among those of the library or written anew */
export function TagsField({ value, onChange, error }: TagsFieldProps) {
  const id = useId()
  const known = tagsOf(Object.values(useStoreSelector(getMarkups)))
  const [isOpen, setIsOpen] = useState(false)
  const [text, setText] = useState('')
  const [added, setAdded] = useState(value)
  const field = useRef<HTMLInputElement>(null)
  const typed = normalizeTag(text)
  const offered = offeredTags(known, added, text)
  const isNew = typed !== '' && !added.includes(typed) && !offered.includes(typed)

  function change(tags: Tags, nextText: string) {
    setAdded(tags)
    setText(nextText)
    onChange(uniqueValues([...tags, normalizeTag(nextText)].filter(Boolean)).toSorted())
  }
  function add(tag: string) {
    if (tag === typed && error) return
    change(uniqueValues([...added, tag]).toSorted(), '')
    setIsOpen(false)
  }
  function addByEnter(event: KeyboardEvent<HTMLInputElement>) {
    const isChoosing = event.currentTarget.getAttribute('aria-activedescendant')
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || isChoosing || !typed) return
    // The form goes with the next one.
    event.preventDefault()
    add(typed)
  }
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="flex justify-between gap-3 font-semibold text-fore-200 text-sm">
        Add tags
        {error && <LabelError>{error}</LabelError>}
      </label>
      <ComboboxProvider
        open={isOpen}
        setOpen={setIsOpen}
        value={text}
        setValue={(next) => change(added, next)}
        resetValueOnHide={false}
      >
        {/* It would lie over the error. */}
        <Popover.Root open={isOpen && !error} onOpenChange={setIsOpen}>
          <Popover.Anchor>
            <Combobox
              id={id}
              ref={field}
              showOnClick
              placeholder="E.g. Architecture"
              onKeyDown={addByEnter}
              render={<Input ghost variant="outline" size="sm" error={error} className="w-full" />}
            />
          </Popover.Anchor>
          <Popover.Content
            align="start"
            // Below stands the button that ends the form.
            side="top"
            className="w-(--radix-popover-trigger-width) p-1"
            onOpenAutoFocus={(event) => event.preventDefault()}
            onInteractOutside={(event) => event.target === field.current && event.preventDefault()}
          >
            <ComboboxList aria-label="Tags" className="flex max-h-52 flex-col overflow-y-auto">
              {isNew && (
                <ComboboxItem className={ROW} onClick={() => add(typed)}>
                  <QlIcon icon={ICON_DEFINITIONS.plus} width={10} />
                  <span className="min-w-0 flex-1 truncate">{typed}</span>
                  <span className="text-fore-200">Create tag</span>
                </ComboboxItem>
              )}
              {offered.map((tag) => (
                <ComboboxItem key={tag} className={ROW} onClick={() => add(tag)}>
                  <span className="truncate">{tag}</span>
                </ComboboxItem>
              ))}
              {!isNew && offered.length === 0 && <p className="px-2 py-1.5 text-fore-200 text-xs">No tags found</p>}
            </ComboboxList>
          </Popover.Content>
        </Popover.Root>
      </ComboboxProvider>
      {added.length > 0 && (
        <ul aria-label="Tags of this markup" className="flex flex-wrap gap-1.5">
          {added.map((tag) => (
            <TagChip
              key={tag}
              tag={tag}
              onRemove={() =>
                change(
                  added.filter((other) => other !== tag),
                  text,
                )
              }
            />
          ))}
        </ul>
      )}
    </div>
  )
}
