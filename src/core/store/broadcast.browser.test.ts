import { expect, it, vi } from 'vitest'
import { getPersistor } from './access'
import { defineRootAction } from './reducers'
import { store, storeDispatch } from './store'
import './ui-state'

declare module './root-state' {
  interface RootState {
    testMirrored?: string[]
  }
  interface CentralActions {
    testCentral: []
  }
}

/** Stands for the store of another tab. */
const otherTab = new BroadcastChannel('storeActions')

const note = defineRootAction(
  store,
  'test/note',
  (state, text: string) => ({ ...state, testMirrored: [...(state.testMirrored ?? []), text] }),
  { noBroadcast: false },
)

it('mirrors actions to the other tabs, but not what concerns this one alone', async () => {
  const received: { type: string; payload: unknown }[] = []
  otherTab.onmessage = ({ data }) => received.push(data.action)
  store.dispatch({ type: 'test/quiet' })
  storeDispatch('testCentral')
  storeDispatch('uiSet', 'navOpen', true)
  storeDispatch('uiSet', 'projectsScreenLayout', 'list')
  note('here')
  await vi.waitFor(() => expect(received).toHaveLength(2))
  expect(received).toMatchObject([{ payload: [['ui', 'projectsScreenLayout'], 'list'] }, { payload: ['here'] }])
})

it('reduces what other tabs send once the saved state is there, and never sends it back', async () => {
  const received = vi.fn()
  otherTab.onmessage = received
  const send = (id: string, action: object) => otherTab.postMessage({ id, action })
  send('other', { type: 'test/note', payload: ['central'], isCentral: true })
  send('other', { type: 'test/note', payload: ['there'] })
  const echo = new Promise((heard) => new BroadcastChannel('storeActions').addEventListener('message', heard))
  send('other', { type: 'test/quiet' })
  await echo
  expect(store.getState().testMirrored).toEqual(['here'])
  await getPersistor()?.start()
  await vi.waitFor(() => expect(store.getState().testMirrored).toEqual(['here', 'there']))
  note('last')
  await vi.waitFor(() => expect(received).toHaveBeenCalledTimes(1))
})

it('changes nothing any more once it is frozen', async () => {
  const before = store.getState()
  store.freeze()
  note('too late')
  expect(await store.dispatch(() => 'thunk')).toBeNull()
  expect(store.getState()).toBe(before)
})
