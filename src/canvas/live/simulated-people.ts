import { getLocalStorageItem } from '@/core/storage/local-storage'
import { findDocument } from '@/documents/store/documents-slice'
import { subscribeLiveCursors, subscribeLiveViewports } from '@/sync/live-hub'
import { presentingChanged, type Viewer } from '@/sync/presence'
import type { CursorMessage } from './cursors/cursor-messages'
import { readLayout, type ViewMessage } from './following/view-messages'

// For trying out alone what a full document is like. Everybody who has it moves a pointer over its first pages, presents
// now and then, and can be followed.
const areSimulated = Boolean(getLocalStorageItem('MOCK_ON_CURSOR'))

type Subscribe<Data, Args extends string[]> = (
  handle: (item: Viewer & { readonly data: Data }) => void,
  documentId: string,
  ...args: Args
) => () => void

const STEP_MS = 200

const jitter = (most: number) => (Math.random() * 2 - 1) * most
const randomBelow = (end: number) => Math.floor(Math.random() * end)

function cursorMessage(index: number): CursorMessage {
  const way = [
    [194, 57, ((index % 5) - 2) * 5],
    [175, 50, ((index % 4) - 1.5) * 5],
    [121, 46, ((index % 6) - 2.5) * 5],
  ] as const
  const points = way.flatMap(([x, y, shift]) => [x + shift + jitter(50), y + shift + jitter(50)])
  return { time: STEP_MS - (Math.random() * STEP_MS) / 3, entries: [{ pageIndex: randomBelow(3), points }] }
}

function viewMessage(): ViewMessage {
  const other = 2 + randomBelow(3)
  const pageBounds = [3, other, 3, other].map((pageIndex) => ({
    pageIndex,
    x: 607.98 + jitter(5),
    y: 50.01 + jitter(5),
  }))
  const { pageLayoutGridColumns } = readLayout()
  const layout = { layout: 'single', pageLayoutGridColumns, continuousMode: false, horizontalLayout: false } as const
  const box = { left: 0, top: 0, right: 0, bottom: 0 }
  return { entries: [{ ...layout, box, pageBounds, pageIndex: 3, pathname: window.location.pathname }] }
}

const everybody = (documentId: string): readonly Viewer[] =>
  (findDocument(documentId)?.userIds ?? []).map((userId, index) => ({ userId, connectionId: String(index) }))

const simulateCursors: Subscribe<CursorMessage, []> = (handle, documentId) => {
  const timer = setInterval(() => {
    for (const [index, viewer] of everybody(documentId).entries()) {
      handle({ ...viewer, data: cursorMessage(index) })
      if (Math.random() < 0.1) presentingChanged(viewer, Math.random() > 0.8)
    }
  }, 5 * STEP_MS)
  return () => clearInterval(timer)
}

const simulateViews: Subscribe<ViewMessage, [connectionId: string]> = (handle, documentId, connectionId) => {
  const followed = everybody(documentId).find((viewer) => viewer.connectionId === connectionId)
  const timer = setInterval(() => followed && handle({ ...followed, data: viewMessage() }), STEP_MS)
  return () => clearInterval(timer)
}

export const subscribeCursors: typeof simulateCursors = areSimulated ? simulateCursors : subscribeLiveCursors
export const subscribeViews: typeof simulateViews = areSimulated ? simulateViews : subscribeLiveViewports
