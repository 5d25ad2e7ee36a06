import { vi } from 'vitest'

const { waitFor } = vi

/**
 * The usual second is too short where many tests share a machine; what works is found just as soon. The first document of
 * a run also waits for the PDF worker's sources.
 */
const LONGEST_WAIT = 40_000

vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: LONGEST_WAIT, ...options })
