import { createRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { mount } from '@/ui/kit/mount'
import { widthsOfNumbers } from './column-fit'
import { MARKUP_LIST_COLUMNS, type MarkupColumn } from './columns'
import type { CellContext } from './markup-cells'
import { type MarkupRow, toMarkupRow } from './markup-rows'
import { MarkupTable } from './markup-table'
import type { RowActions } from './row-actions'

const row = (id: string, groupId?: string): MarkupRow =>
  toMarkupRow(normalizeAnnotation({ type: 'rectangle', id, groupId }), {
    pageId: 'p',
    pageIndex: 0,
    pageLabel: undefined,
    authorOf: () => 'Ann',
    layerOf: () => 'General',
  })

const contextWith = (actions: Partial<RowActions>): CellContext => ({
  actions: actions as RowActions,
  canEdit: () => true,
  isAdvanced: false,
  iconSize: 14,
  renderLayerMenu: () => null,
  editColor: () => undefined,
  editText: () => undefined,
})

test('the arrow of a group opens it, and the rest of its line selects what is grouped', async () => {
  const select = vi.fn()
  mount(
    <div style={{ width: 400, height: 400 }}>
      <MarkupTable
        ref={createRef()}
        rows={[row('a', 'doors'), row('b', 'doors'), row('c')]}
        columns={[MARKUP_LIST_COLUMNS.type, MARKUP_LIST_COLUMNS.author]}
        viewMode="basic"
        groupBy={undefined}
        isCombined={false}
        selectedIds={new Set()}
        context={contextWith({ select })}
      />
    </div>,
  )
  const lines = page.getByRole('option')
  await expect.poll(() => lines.elements()).toHaveLength(2)
  await lines.first().click({ position: { x: 10, y: 10 } })
  await expect.poll(() => lines.elements()).toHaveLength(4)
  expect(select).not.toHaveBeenCalled()
  await lines.first().click()
  expect(select).toHaveBeenCalledWith(expect.objectContaining({ id: 'a' }))
})

const MANY = Array.from({ length: 60 }, (_, index) => row(`${index}`))

function LongList() {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const select = async ({ id }: MarkupRow) => setSelected(new Set([id]))
  return (
    <div style={{ width: 400, height: 300 }}>
      <MarkupTable
        ref={createRef()}
        rows={MANY}
        columns={[MARKUP_LIST_COLUMNS.type, MARKUP_LIST_COLUMNS.author]}
        viewMode="basic"
        groupBy={undefined}
        isCombined={false}
        selectedIds={selected}
        context={contextWith({ select })}
      />
    </div>
  )
}

test('a row that is chosen by a click stays under the pointer', async () => {
  mount(<LongList />)
  const scrolled = vi.spyOn(Element.prototype, 'scrollTo')
  await page.getByRole('option').nth(7).click()
  await expect.poll(() => scrolled.mock.lastCall?.[0]).toMatchObject({ top: 0 })
})

test('numbers and sums in two units are whole, and columns no wider than what is shown together', async () => {
  const measured = (id: string, pageNumber: number, value: number, unit: 'mm' | 'm'): MarkupRow => ({
    ...{ ...row(id), pageNumber },
    measurements: { length: { value, unit, precision: 2 } },
  })
  const list = (groupBy: MarkupColumn) => (
    <div key={groupBy.id} style={{ width: 400, height: 200 }}>
      <MarkupTable
        ref={createRef()}
        rows={[measured('a', 1, 11_111_111.1, 'mm'), measured('b', 2, 1234.5, 'm')]}
        columns={[MARKUP_LIST_COLUMNS.type, MARKUP_LIST_COLUMNS.length]}
        viewMode="advanced"
        groupBy={groupBy}
        isCombined={false}
        selectedIds={new Set()}
        context={contextWith({})}
      />
    </div>
  )
  mount([list(MARKUP_LIST_COLUMNS.author), list(MARKUP_LIST_COLUMNS.page)])
  const both = page.getByTitle('11,111,111.10 mm, 1,234.50 m')
  const alone = page.getByTitle('11,111,111.10 mm', { exact: true }).last()
  const isWhole = ({ scrollWidth, clientWidth }: Element) => scrollWidth <= clientWidth
  await expect.poll(() => both.elements().map(isWhole)).toEqual([true])
  // A one is narrower than other digits in a sum, and as wide in a cell.
  await expect.poll(() => isWhole(alone.element())).toBe(true)
  const widthOf = (sum: Element) => sum.parentElement?.clientWidth ?? 0
  expect(widthOf(alone.element())).toBeLessThan(widthOf(both.element()))
})

test('feet and inches are whole, also where the sum has no fractions', () => {
  const { length } = MARKUP_LIST_COLUMNS
  const widthOf = (...feet: number[]) => {
    const rows = feet.map((value, index): MarkupRow => {
      const measurements = { length: { value, unit: 'fractional_ft_in', precision: 4 } } as const
      return { ...row(`${index}`), measurements }
    })
    return widthsOfNumbers([length], rows, [], '400 12px sans-serif').get(length)
  }
  const [long, rest] = [5 + 11.9375 / 12, 6 + 0.0625 / 12]
  expect(widthOf(long, rest)).toBe(widthOf(long))
})
