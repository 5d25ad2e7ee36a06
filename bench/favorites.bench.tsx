/*
 * Measures the bar of favourite tools in three ways: how soon its picker opens, how soon the
 * picker answers typing, and how many frames come late while a tool is dragged. Each measurement
 * runs inside withFavorites, which fills the store, draws the bar and waits for it to be painted.
 * From there the page is driven through selectors and real mouse input, so the labels and data
 * attributes used here must match what the bar renders.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import { addToolbar, addTools, GUEST_TOOLBAR_ID } from '@/canvas/toolbox/favorite-toolbars'
import { PRESET_TOOLBARS } from '@/canvas/toolbox/preset-toolbars'
import { dispatch } from '@/core/store/access'
import { FavoritesBar } from '@/document-screen/toolbars/toolbar-dock/favorites-bar'
import { addDocument } from '@/documents/store/documents-slice'
import { realInput } from '@/ui/kit/real-input'
import { figure, timeOf } from './figure'
import { lateFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentKey = { documentId: 'favorites' }
const find = (selector: string) => document.querySelector<HTMLElement>(selector)

async function withFavorites<T>(measure: () => Promise<T>): Promise<T> {
  await page.viewport(1200, 900)
  addDocument({ id: documentKey.documentId, title: '', role: 'owner' })
  // Copies with ids counted from tool0 leave the presets as they are and give the selectors fixed
  // names: tool3 is the fourth preset tool.
  const tools = PRESET_TOOLBARS.construction.map((tool, index) => ({ ...tool, id: `tool${index}` }))
  addTools(tools)
  addToolbar({ id: GUEST_TOOLBAR_ID, name: 'Mine', icon: 'star', toolIds: tools.map(({ id }) => id) })
  dispatch(setCurrentTool('tool3'))
  const screen = (
    <div style={{ position: 'relative', width: 1200, height: 900 }}>
      <FavoritesBar documentKey={documentKey} corner={document.body} />
    </div>
  )
  return withScreen(screen, async () => {
    await untilPainted()
    return measure()
  })
}

const pressAdd = () => find('[aria-label="Add tool"]')?.click()

/**
 * The picker must be closed before the call, because the same button also closes it. The last
 * frame is waited for so that drawing the picker counts too.
 */
async function openPicker(): Promise<number> {
  const start = performance.now()
  pressAdd()
  while (!find('[data-tool-picker]')) await nextFrame()
  await nextFrame()
  return performance.now() - start
}

/** What React has to do for it, as if somebody typed */
function type(text: string): void {
  const field = find('[data-tool-picker] input')
  // React remembers a value that is set through the field itself, and then ignores the input event
  // as no change. The prototype's setter goes past that memory.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
  field?.dispatchEvent(new Event('input', { bubbles: true }))
}

describe('the toolbar of favourites', () => {
  figure('the picker of tools opens', {
    unit: 'ms',
    limit: 50,
    measure: () =>
      withFavorites(async () => {
        const times: number[] = []
        for (let i = 0; i < 5; i++) {
          times.push(await openPicker())
          pressAdd()
          // The next opening may only start once the old picker is gone, or it would be found at
          // once.
          while (find('[data-tool-picker]')) await nextFrame()
          await untilPainted()
        }
        return Math.min(...times)
      }),
  })

  figure('the picker answers a letter', {
    unit: 'ms',
    limit: 5,
    measure: () =>
      withFavorites(async () => {
        await openPicker()
        await untilPainted()
        const words = ['l', 'li', 'lin', 'line', 'lines', '']
        // One run for each word, because typing the same word again would change nothing.
        const rounds = [1, 2, 3].map(() => words.map((word) => timeOf(() => type(word), 1)))
        if (find('[data-tool=rectangle]') === null) throw new Error('the list has not followed')
        pressAdd()
        // Each word counts with the best of its three rounds, and the slowest word is the answer:
        // bests of 2, 4 and 3 ms give 4.
        return Math.max(...words.map((_, index) => Math.min(...rounds.map((times) => times[index] ?? 0))))
      }),
  })

  figure('frames that are late while a tool is dragged', {
    unit: 'percent',
    limit: 3,
    measure: () =>
      withFavorites(async () => {
        const { x = 0, y = 0 } = find('[data-favorite-tool=tool3]')?.getBoundingClientRect() ?? {}
        await realInput.mouse('down', [x + 18, y + 18])
        const late = await lateFrames(async () => {
          for (let frame = 0; frame < 60; frame++) {
            // The angle runs from 0 to 5.9, almost a full wave, so the tool goes about 100 pixels
            // down and then up. The button stays down through all the rounds of lateFrames.
            await realInput.mouse('move', [x + 18, y + 18 + 100 * Math.sin(frame / 10)])
            await nextFrame()
          }
        })
        await realInput.mouse('up', [x + 18, y + 18])
        return late
      }),
  })
})
