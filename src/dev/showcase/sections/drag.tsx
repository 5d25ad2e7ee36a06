import { useState } from 'react'
import { Draggable } from '@/ui/kit/drag/draggable'
import { Resizable } from '@/ui/kit/drag/resizable'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'drag',
  title: 'Drag and resize',
  words: 'Draggable Resizable Handle Container move',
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
    </Section>
  )
}
