/*
 * Measures the older form and select components and the sorting of cards at sizes where needless
 * drawing shows. Each figure mounts its own component through withScreen and drives it from
 * outside: letters are set on the input element, selects are opened by clicks, cards are dragged
 * with real mouse input. Typing goes through typeWord for the form as well as for the select, so
 * both count a letter in the same way. The number of drawn fields is passed through a counter that
 * the inputs share.
 */
import { useState } from 'react'
import { describe } from 'vitest'
import { OrderedPages } from '@/dev/showcase/sections/drag'
import { ComponentsRoot } from '@/ui/kit/event-bus'
import { realInput } from '@/ui/kit/real-input'
import { ClassicForm } from '@/ui/older-kits/form/classic-form'
import { useClassicForm } from '@/ui/older-kits/form/classic-form-state'
import type { InputTypeProps } from '@/ui/older-kits/input/input-box'
import { InputType } from '@/ui/older-kits/input/input-type'
import { SuperSelect } from '@/ui/older-kits/select/super-select'
import { figure } from './figure'
import { measureFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

/**
 * Throws on a missing element, so that a changed selector stops the figure. The type E is the
 * caller's word and is not checked.
 */
function findOne<E extends HTMLElement>(selector: string): E {
  const element = document.querySelector<E>(selector)
  if (!element) throw new Error(`Nothing matches ${selector}`)
  return element
}

/**
 * Taken from the prototype because React watches the value set on the element itself, and would
 * drop the event that follows as no change.
 */
const setText = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set

/** Milliseconds from a letter until everything has its new place */
function type(input: HTMLInputElement, letter: string): number {
  const start = performance.now()
  setText?.call(input, input.value + letter)
  input.dispatchEvent(new InputEvent('input', { bubbles: true }))
  // Reading a rectangle forces the layout, which would otherwise happen after the clock has
  // stopped.
  document.body.getBoundingClientRect()
  return performance.now() - start
}

/** Single runs are disturbed by whatever else the machine does. */
const middleOf = (times: readonly number[]): number => times.toSorted((a, b) => a - b)[times.length >> 1] ?? 0

/** The first letter also tells the form that it has changed. */
async function typeWord(input: HTMLInputElement, word: string): Promise<number> {
  const times: number[] = []
  for (const letter of word) {
    times.push(type(input, letter))
    await nextFrame()
  }
  // Of the six letters of "abcdef" five times are left, and the third smallest is the answer. A
  // word of one letter leaves nothing and gives 0.
  return middleOf(times.slice(1))
}

const FIELDS = Array.from({ length: 200 }, (_, index) => `field${index}`)
/**
 * Counts renders of all CountedInput elements together, so it has to be set back before each
 * count.
 */
let drawn = 0

/**
 * Stands outside LongForm to stay the same component between renders; otherwise React would mount
 * every field anew.
 */
function CountedInput(props: InputTypeProps) {
  drawn++
  return <InputType {...props} />
}

function LongForm() {
  const form = useClassicForm('long', Object.fromEntries(FIELDS.map((name) => [name, ''])))
  return (
    <ClassicForm form={form}>
      {FIELDS.map((name) => (
        <InputType.Field
          key={name}
          name={name}
          label={name}
          validate={ClassicForm.required}
          inputProps={{ id: name }}
          inputComponent={CountedInput}
        />
      ))}
    </ClassicForm>
  )
}

/**
 * The first word takes the form past its change to "edited", which may draw more than the typed
 * field. Then two letters are counted: 2 renders give 1 for a letter, while drawing all fields
 * would give 400 / 2 = 200.
 */
async function fieldsPerLetter(): Promise<number> {
  const input = findOne<HTMLInputElement>('#field100')
  await typeWord(input, 'ab')
  drawn = 0
  await typeWord(input, 'cd')
  return drawn / 2
}

const WORDS = Array.from({ length: 1000 }, (_, index) => `option ${index + 1}`)

/**
 * Values are indexes into WORDS, so 500 selects "option 501". The options are filtered here, on
 * each render, by the text that the menu reports.
 */
function LongSelect() {
  const [value, setValue] = useState(500)
  const [search, setSearch] = useState('')
  return (
    <ComponentsRoot>
      <SuperSelect.Menu withSearch value={value} onValueChange={setValue} onSearchValueChange={setSearch}>
        {WORDS.flatMap((word, index) =>
          word.includes(search)
            ? [
                <SuperSelect.Menu.Option key={word} value={index}>
                  {word}
                </SuperSelect.Menu.Option>,
              ]
            : [],
        )}
      </SuperSelect.Menu>
    </ComponentsRoot>
  )
}

/**
 * The select must be closed, or an option from before would end the wait at once.
 */
async function open(): Promise<number> {
  const start = performance.now()
  findOne('[aria-haspopup=listbox]').click()
  while (!document.querySelector('[role=option]')) await nextFrame()
  return performance.now() - start
}

async function timeToOpen(): Promise<number> {
  const times: number[] = []
  for (let turn = 0; turn < 5; turn++) {
    times.push(await open())
    // A click outside closes the select. Its options have to be gone and the page painted before
    // the next turn.
    document.body.click()
    while (document.querySelector('[role=option]')) await nextFrame()
    await untilPainted()
  }
  return middleOf(times)
}

async function timeToSearch(): Promise<number> {
  await open()
  await untilPainted()
  // Every label contains "option", so each letter typed into an empty search keeps all 1,000
  // options: the most work that a letter can cause.
  return typeWord(findOne('[role=combobox]'), 'option')
}

/** A card is held at the lower edge of its list, and moved a little as a hand does. */
async function framesWhileSorting(): Promise<number> {
  await untilPainted()
  const list = findOne('[data-scroll-area-viewport]').getBoundingClientRect()
  const [x, y] = [list.x + 60, list.y + 18]
  await realInput.mouse('move', [x, y])
  await realInput.mouse('down', [x, y])
  // The card is already taken out of its place before the frames are counted.
  await realInput.mouse('move', [x, y + 20])
  const { perSecond } = await measureFrames(async () => {
    const start = performance.now()
    // Runs by the clock and not by a number of frames, so that slow frames don't make the drag
    // longer. In these two seconds the pointer swings about three times, 10 pixels to either side.
    for (let part = 0; part < 1; part = (performance.now() - start) / 2000) {
      await realInput.mouse('move', [x + 10 * Math.sin(part * 20), list.bottom - 12])
      await nextFrame()
    }
  })
  // A list that stands still would reach a good rate without having done the work.
  if (findOne('[data-scroll-area-viewport]').scrollTop < 300) throw new Error('The list did not scroll')
  await realInput.mouse('up', [x, list.bottom - 12])
  return perSecond
}

describe('forms, selects and sorting', () => {
  figure('fields drawn for a letter in a form with 200', {
    unit: 'records',
    limit: 1,
    measure: () => withScreen(<LongForm />, fieldsPerLetter),
  })
  figure('a letter in a form with 200 fields', {
    unit: 'ms',
    limit: 16,
    measure: () => withScreen(<LongForm />, () => typeWord(findOne('#field100'), 'abcdef')),
  })
  figure('opening a select with 1,000 options', {
    unit: 'ms',
    limit: 50,
    measure: () => withScreen(<LongSelect />, timeToOpen),
  })
  figure('a letter in the search of a select with 1,000 options', {
    unit: 'ms',
    limit: 16,
    measure: () => withScreen(<LongSelect />, timeToSearch),
  })
  figure('frames while a card is dragged through 5,000', {
    unit: 'a second',
    limit: 58,
    measure: () => withScreen(<OrderedPages />, framesWhileSorting),
  })
})
