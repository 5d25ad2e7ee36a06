import { defaultRangeExtractor } from '@tanstack/react-virtual'
import { type ComponentProps, useRef, useState } from 'react'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { Draggable } from '@/ui/kit/drag/draggable'
import { Resizable } from '@/ui/kit/drag/resizable'
import { useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'drag',
  title: 'Drag and resize',
  words: 'Draggable Resizable DragReorder Handle Container Grip Item move sort order',
}

function DraggedBox() {
  const [place, setPlace] = useState({ x: 0, y: 0 })
  const [moved, setMoved] = useState({ x: 0, y: 0 })
  return (
    <Draggable
      className="grid size-20 select-none place-items-center rounded-md bg-ink-400 text-sm text-white"
      style={{ translate: `${place.x + moved.x}px ${place.y + moved.y}px` }}
      onDragMove={setMoved}
      onDragEnd={({ x, y }) => {
        setPlace({ x: place.x + x, y: place.y + y })
        setMoved({ x: 0, y: 0 })
      }}
    >
      Drag me
    </Draggable>
  )
}

function OrderedTools() {
  const [tools, setTools] = useState<readonly string[]>(['Pen', 'Highlighter', 'Arrow', 'Rectangle', 'Area'])
  const [order, handlers] = useReorderedList(tools, setTools)
  return (
    <DragReorder className="flex flex-wrap gap-1" {...handlers}>
      {order.map((name) => (
        <DragReorder.Item key={name} value={name} component="div" placeholderComponent={Slot}>
          <DragReorder.Grip className="select-none rounded-md border border-shade-300 bg-back-100 px-3 py-1.5 text-sm">
            {name}
          </DragReorder.Grip>
        </DragReorder.Item>
      ))}
    </DragReorder>
  )
}

const Slot = (props: ComponentProps<'div'>) => (
  <div className="rounded-md border border-ink-400 border-dashed bg-ink-55" {...props} />
)
const PAGES: readonly number[] = Array.from({ length: 5000 }, (_, index) => index + 1)

/** Rows out of view aren't drawn, but for the one in the user's hand. */
export function OrderedPages() {
  const [pages, setPages] = useState(PAGES)
  const [order, handlers] = useReorderedList(pages, setPages)
  const [held, setHeld] = useState<number>()
  const list = useRef<VirtualListHandle<number>>(null)
  return (
    <DragReorder
      className="h-60 w-full max-w-80 rounded-md border border-shade-300"
      scroller={list}
      {...handlers}
      onDrag={({ value }) => setHeld(value as number)}
      onDropDone={(...dropped) => {
        handlers.onDropDone?.(...dropped)
        setHeld(undefined)
      }}
    >
      <VirtualizedContainer
        items={order}
        estimateSize={() => 36}
        _ref={list}
        getItemKey={(index) => order[index] ?? index}
        rangeExtractor={(range) => {
          const drawn = defaultRangeExtractor(range)
          const place = held === undefined ? -1 : order.indexOf(held)
          return place < 0 || drawn.includes(place) ? drawn : [...drawn, place].sort((a, b) => a - b)
        }}
      >
        {(virtualizer) =>
          virtualizer.getVirtualItems().map(({ key, index, start, size }) => (
            <div key={key} className="absolute inset-x-0" style={{ top: start, height: size }}>
              <DragReorder.Item value={order[index]} component="div" axis="y" placeholderComponent={Slot}>
                <DragReorder.Grip className="flex h-9 select-none items-center border-shade-200 border-b bg-back-100 px-3 text-sm tabular-nums">
                  Page {order[index]}
                </DragReorder.Grip>
              </DragReorder.Item>
            </div>
          ))
        }
      </VirtualizedContainer>
    </DragReorder>
  )
}

export default function Drag({ id }: SectionProps) {
  const [size, setSize] = useState('200px × 96px')
  return (
    <Section title="Drag and resize" id={id}>
      <Row label="Draggable">
        <DraggedBox />
      </Row>
      <Row label="Resizable">
        <Resizable.Container
          initialDimensions={{ width: '200px', height: '96px' }}
          onDimensionsChange={({ width, height }) => setSize(`${width} × ${height}`)}
          className="border-fore-400 grid max-w-full place-items-center rounded-md border text-sm tabular-nums"
        >
          {size}
          <Resizable.Handle side="right" />
          <Resizable.Handle side="bottom" />
        </Resizable.Container>
      </Row>
      <Row label="DragReorder">
        <OrderedTools />
      </Row>
      <Row label="5,000 pages">
        <OrderedPages />
      </Row>
    </Section>
  )
}
