import { createRef } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { mount } from '@/ui/kit/mount'
import { MARKUP_LIST_COLUMNS } from './columns'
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

test('the arrow of a group opens it, and the rest of its line selects what is grouped', async () => {
  const select = vi.fn()
  const context: CellContext = {
    actions: { select } as Partial<RowActions> as RowActions,
    canEdit: () => true,
    isAdvanced: false,
    iconSize: 14,
    renderLayerMenu: () => null,
    editColor: () => undefined,
    editText: () => undefined,
  }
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
        context={context}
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
