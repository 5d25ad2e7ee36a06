import { type DragEvent, useState } from 'react'
import { isPromise } from '@/core/hooks/callbacks'

type DropState = 'idle' | 'hovered' | 'loading'

interface SourceOptions<T> {
  getData: (event: DragEvent) => T
  /** Makes the picture that is dragged along. */
  setupGhostElement?: (event: DragEvent, data: T) => void
}

interface TargetOptions<T> {
  onDragOver?: (event: DragEvent) => void
  onDragLeave?: (event: DragEvent) => void
  onDrop?: (event: DragEvent, data: T) => unknown
}

const MOVES: ReadonlySet<string> = new Set(['move', 'copyMove', 'linkMove'])

function useTypedDropTarget<T>({
  dataType,
  parse,
  onDragOver,
  onDragLeave,
  onDrop,
}: TargetOptions<T> & { dataType: string; parse: (text: string) => T }) {
  const [state, setState] = useState<DropState>('idle')
  const accept = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    const { effectAllowed, types } = event.dataTransfer
    if (!MOVES.has(effectAllowed) || !types.includes(dataType)) return
    event.preventDefault()
    event.stopPropagation()
    handle(event)
  }
  const handlers = {
    onDragOver: accept((event) => {
      onDragOver?.(event)
      setState('hovered')
    }),
    onDragLeave: accept((event) => {
      onDragLeave?.(event)
      setState('idle')
    }),
    onDrop: accept((event) => {
      const text = event.dataTransfer.getData(dataType)
      const result = text ? onDrop?.(event, parse(text)) : undefined
      setState(isPromise(result) ? 'loading' : 'idle')
      if (isPromise(result)) result.finally(() => setState('idle'))
    }),
  }
  return [state, handlers] as const
}

/**
 * A source and a target for one kind of things. The target leaves files, texts and other kinds alone.
 */
export function createDragAndDropType<T>(
  kind: string,
  serialize: (data: T) => string = JSON.stringify,
  parse: (text: string) => T = JSON.parse,
) {
  const dataType = `application/quillory-${kind}`

  function dragSource({ getData, setupGhostElement }: SourceOptions<T>) {
    return {
      draggable: true,
      onDragStart(event: DragEvent) {
        const data = getData(event)
        event.dataTransfer.setData(dataType, serialize(data))
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.dropEffect = 'move'
        setupGhostElement?.(event, data)
      },
    }
  }

  const dropTarget = (options: TargetOptions<T> = {}) => useTypedDropTarget({ dataType, parse, ...options })
  return [dragSource, dropTarget] as const
}
