import type { ComponentProps, ReactNode } from 'react'
import { cx } from '@/ui/style/class-names'

export type RowSize = 'lg' | 'md' | 'sm'

/** Pixels, of a row's picture and the room around it. The smallest rows have none. */
export const ROW_PICTURES = { lg: { box: 38, picture: 28 }, md: { box: 28, picture: 22 } } as const

/** Clips what is too wide, but not the line around a button that has the focus */
const PRESSABLE = 'whitespace-nowrap overflow-clip [overflow-clip-margin:4px]'

/** The width of the list decides what there is room for, not that of the window. */
const COLUMNS = {
  checkbox: 'truncate shrink-0 w-6',
  thumbnail: 'flex items-center justify-center shrink-0 mr-1.5',
  label: 'truncate pr-1.5 min-w-[150px] flex-[1_1_20%] @min-[600px]:min-w-[270px]',
  location: 'truncate shrink-0 pr-1.5 w-[100px]',
  author: 'truncate shrink-0 pr-1.5 hidden w-[92px] @min-[1150px]:block',
  lastOpened: 'truncate shrink-0 pr-1.5 hidden w-[100px] @min-[800px]:block',
  created: 'truncate shrink-0 pr-1.5 hidden w-[100px] @min-[800px]:block',
  pages: 'truncate shrink-0 pr-1.5 hidden w-[60px] @min-[1150px]:block',
  shared: `${PRESSABLE} shrink-0 pr-1.5 w-[76px]`,
  tags: `${PRESSABLE} pr-1.5 min-w-0 max-w-(--tags-need) flex-[1_1_20%]`,
  options: 'flex shrink-0 w-7 items-center justify-end',
} as const

type ColumnName = keyof typeof COLUMNS
const NAMES = Object.keys(COLUMNS) as ColumnName[]

interface ListViewRowProps extends ComponentProps<'div'> {
  readonly size: RowSize
  readonly cells: { readonly [Name in ColumnName]?: ReactNode }
}

/** The columns of the list: its head, documents and folders stand in them. */
export function ListViewRow({ size, cells, className, ...rest }: ListViewRowProps) {
  return (
    <div className={cx('flex w-full items-center px-2 text-xs text-fore-200 select-none', className)} {...rest}>
      {NAMES.map((name) => {
        if (name !== 'thumbnail') {
          return (
            <div key={name} className={COLUMNS[name]}>
              {cells[name]}
            </div>
          )
        }
        if (size === 'sm') return null
        return (
          <div key={name} className={COLUMNS[name]} style={{ width: ROW_PICTURES[size].box }}>
            {cells[name]}
          </div>
        )
      })}
    </div>
  )
}
