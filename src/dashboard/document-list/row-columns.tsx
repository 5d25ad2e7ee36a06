import type { ComponentProps, ReactNode } from 'react'
import { cx } from '@/ui/style/class-names'

export type RowSize = 'lg' | 'md' | 'sm'

/** Pixels, of a row's picture and the room around it. The smallest rows have none. */
export const ROW_PICTURES = { lg: { box: 38, picture: 28 }, md: { box: 28, picture: 22 } } as const

/** The width of the list decides what there is room for, not that of the window. */
const COLUMNS = {
  checkbox: 'w-6',
  thumbnail: 'flex items-center justify-center overflow-visible pr-0 mr-1.5',
  label: 'min-w-[150px] flex-[1_1_20%] @min-[600px]:min-w-[270px]',
  location: 'w-[100px]',
  author: 'hidden w-[92px] @min-[1150px]:block',
  lastOpened: 'hidden w-[100px] @min-[800px]:block',
  created: 'hidden w-[100px] @min-[800px]:block',
  pages: 'hidden w-[60px] @min-[1150px]:block',
  shared: 'w-[76px]',
  tags: 'min-w-0 flex-[1_1_20%]',
  options: 'flex w-7 justify-end',
} as const

type ColumnName = keyof typeof COLUMNS
const NAMES = Object.keys(COLUMNS) as ColumnName[]
const SHRINKING: readonly ColumnName[] = ['label', 'tags']

export interface ListViewRowProps extends ComponentProps<'div'> {
  readonly size: RowSize
  readonly cells: { readonly [Name in ColumnName]?: ReactNode }
}

/** The columns of the list: its head, documents and folders stand in them. */
export function ListViewRow({ size, cells, className, ...rest }: ListViewRowProps) {
  return (
    <div className={cx('flex w-full items-center px-2 text-xs text-fore-200 select-none', className)} {...rest}>
      {NAMES.map((name) => {
        if (name === 'thumbnail' && size === 'sm') return null
        const width = name === 'thumbnail' && size !== 'sm' ? { width: ROW_PICTURES[size].box } : undefined
        const isShrinking = SHRINKING.includes(name)
        return (
          <div key={name} className={cx('truncate pr-1.5', !isShrinking && 'shrink-0', COLUMNS[name])} style={width}>
            {cells[name]}
          </div>
        )
      })}
    </div>
  )
}
