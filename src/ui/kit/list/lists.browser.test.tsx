import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { find, mount } from '../mount'
import { screenColors } from '../screen-colors'
import { fitItems, ResponsiveList } from './responsive-list'
import { useListWalk } from './use-list-walk'
import { VirtualizedList, type VirtualListHandle } from './virtualized-list'

const WIDTHS = [50, 50, 50, 50]
const extents = WIDTHS.map((size, index) => ({ size, offset: index * 50 }))

test.each([
  ['all fit', 200, 0, 'end', { index: 4, offset: 0 }],
  ['the last is one pixel too wide', 199, 0, 'end', { index: 3, offset: 150 }],
  ['room is kept at the end', 200, 47, 'end', { index: 3, offset: 150 }],
  ['the first go', 199, 0, 'start', { index: 1, offset: 50 }],
  ['none fits', 20, 0, 'end', { index: 0, offset: 0 }],
] as const)('when %s', (_, room, padding, collapseAt, fit) => {
  expect(fitItems(extents, room, padding, collapseAt)).toEqual(fit)
})

test('hides what does not fit and hands it to the remainder', () => {
  mount(
    <div style={{ width: 160 }}>
      <ResponsiveList
        items={['a', 'b', 'c', 'd']}
        renderItem={(item) => <div style={{ width: 50 }}>{item}</div>}
        renderRemainder={(hidden) => <b>{hidden.join()}</b>}
      />
    </div>,
  )
  expect(find('b').textContent).toBe('d')
  expect(find('b').parentElement?.style.left).toBe('150px')
})

const items = Array.from({ length: 10_000 }, (_, index) => index)

function mountList() {
  const handle: { current: VirtualListHandle<number> | null } = { current: null }
  mount(
    <div style={{ height: 300 }}>
      <VirtualizedList
        items={items}
        _ref={handle}
        estimateSize={() => 30}
        stickyHeader={<div style={{ height: 40 }} />}
      >
        {({ item }) => <i>{item}</i>}
      </VirtualizedList>
    </div>,
  )
  const list = handle.current
  if (!list) throw new Error('The list has no handle')
  return list
}
const shown = () => [...document.querySelectorAll('i')].map((element) => Number(element.textContent))

test('draws only the rows that can be seen, below the header', async () => {
  mountList()
  await vi.waitFor(() => expect(shown().length).toBeGreaterThan(8))
  expect(shown().length).toBeLessThan(30)
  await vi.waitFor(() => expect(find('i').parentElement?.style.transform).toBe('translateY(40px)'))
})

test('a row that comes into view from above lies below the header', async () => {
  const list = mountList()
  await vi.waitFor(() => expect(list.virtualizer.options.paddingStart).toBe(40))
  list.virtualizer.scrollToIndex(100, { align: 'start' })
  await vi.waitFor(() => expect(shown()).toContain(100))
  list.virtualizer.scrollToIndex(90)
  // Of the 30 pixels of each of the 90 rows above it, none is seen.
  await vi.waitFor(() => expect(list.element?.scrollTop).toBe(90 * 30))
})

test('finds a row and brings it into view; a later search ends an earlier one', async () => {
  const list = mountList()
  const first = list.findAndScrollToItem((item) => item === 2000)
  const second = list.findAndScrollToItem((item) => item === 7000)
  await Promise.all([first, second])
  await vi.waitFor(() => expect(shown()).toContain(7000))
  expect(shown()).not.toContain(2000)
  await expect(list.findAndScrollToItem((item) => item === -1)).rejects.toMatchObject({
    uniqueCode: 'NOT_FOUND_VIRT_LIST_ITEM',
  })
})

test('a list that the keyboard scrolls shows that it has the focus', async () => {
  const list = mountList()
  const edge = async () => (await screenColors(document.body))(1, 150)
  const atRest = await edge()
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(list.element)
  expect(await edge()).not.toBe(atRest)
})

const NAMES = ['zero', 'one', 'two', 'three', 'four']

function WalkedList({ onPress }: { readonly onPress: (what: string) => void }) {
  const walk = useListWalk({
    count: NAMES.length,
    reveal: () => undefined,
    press: (index) => onPress(`${index}`),
    click: (index, { target }) => onPress(target.closest('b') ? `bold ${index}` : `${index}`),
  })
  return (
    <div {...walk.listProps}>
      {NAMES.map((name, index) => (
        <div key={name} {...walk.entryProps(index)} tabIndex={-1}>
          {name} <b>in bold</b>
        </div>
      ))}
      <p>No entry</p>
    </div>
  )
}

test('clicks on any part of an entry press it, and the keys go on from there', async () => {
  const pressed: string[] = []
  mount(<WalkedList onPress={(what) => pressed.push(what)} />)
  await userEvent.click(find('b'))
  await userEvent.click(find('p'))
  await userEvent.click(find('[id]:nth-child(3)'), { position: { x: 2, y: 4 } })
  await userEvent.keyboard('{ArrowDown}{Enter}{End}{Enter}{Home} ')
  expect(pressed).toEqual(['bold 0', '2', '3', '4', '0'])
})
