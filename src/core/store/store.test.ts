import { afterEach, describe, expect, it, vi } from 'vitest'
import { dispatch } from './access'
import { defineCollection, defineIdCollection } from './collections'
import { createLegacyRootState, intentRegistry, intents, registerStartValue } from './intents'
import { defineRootAction, reducerRegistry } from './reducers'
import { defineStore } from './slices'
import { setBreadcrumbRecorder, setWholeState, store, storeDispatch } from './store'

interface Shape {
  id: string
  size: number
}

declare module './root-state' {
  interface RootState {
    testCount?: number
    testShapes?: { byId: Record<string, Shape | null>; title: string }
    testEmpty?: { x: number } | null
    testLate?: { size: number }
  }
  interface Intents {
    testCountAdd: (a: number, b?: number) => unknown
    testCountDouble: () => string
  }
  interface CentralActions {
    testCountSet: [value: number]
  }
}

const here = { persist: false, reach: 'window' } as const
registerStartValue('testCount', 0, here)
const shapes = defineStore(store, { key: 'testShapes', initialState: { byId: {}, title: '' }, ...here })
const empty = defineStore(store, { key: 'testEmpty', initialState: null, ...here })

describe('store', () => {
  it('runs all reducers of a type in the order of their definition, with the payload as arguments', () => {
    const seen: unknown[][] = []
    const action = defineRootAction(store, 'test/log', (state, ...args: unknown[]) => {
      seen.push(['first', ...args])
      return { ...state, testCount: 1 }
    })
    defineRootAction(store, 'test/log', (state, ...args: unknown[]) => {
      seen.push(['second', state.testCount, ...args])
      return state
    })
    expect(action.toBeDispatched(1, 2)).toEqual({ type: 'test/log', payload: [1, 2] })
    expect(seen).toEqual([])
    expect(action('a', 'b')).toBeUndefined()
    store.dispatch({ type: 'test/log' })
    store.dispatch({ type: 'test/log', payload: 5 })
    expect(seen).toEqual([
      ['first', 'a', 'b'],
      ['second', 1, 'a', 'b'],
      ['first'],
      ['second', 1],
      ['first', 5],
      ['second', 1, 5],
    ])
    expect(reducerRegistry.get('test/log')).toHaveLength(2)
  })

  it('hands thunks the store and gives back what they return', () => {
    const answer = store.dispatch((inner, getState, extra) => {
      inner({ type: 'unknown' })
      return [getState() === store.getState(), extra.store === store]
    })
    expect(answer).toEqual([true, true])
  })

  it('leaves a breadcrumb for every action but the highlights of a moving pointer', () => {
    const record = vi.fn()
    setBreadcrumbRecorder(record)
    for (const type of ['canvasAnnotationsHighlightsSet', 'messagesPush']) store.dispatch({ type })
    store.dispatch(() => null)
    expect(record.mock.calls).toEqual([['reducer: messagesPush']])
    setBreadcrumbRecorder(() => {})
  })

  it('replaces the whole state, and takes in a start value that comes late', () => {
    const before = store.getState()
    setWholeState(createLegacyRootState())
    expect(store.getState()).toEqual({ testCount: 0 })
    registerStartValue('testEmpty', { x: 3 }, here)
    expect(store.getState().testEmpty).toEqual({ x: 3 })
    registerStartValue('testEmpty', { x: 4 }, here)
    expect(store.getState().testEmpty).toEqual({ x: 3 })
    setWholeState(before)
  })
})

describe('intents', () => {
  afterEach(() => vi.restoreAllMocks())

  it('dispatch the central action of their name unless they have an operation of their own', () => {
    intentRegistry.pairs([
      ['testCountAdd', undefined, (state, a, b = 0) => ({ ...state, testCount: (state.testCount ?? 0) + a + b })],
      ['testCountDouble', () => 'doubled'],
    ])
    intentRegistry.handler('testCountSet', (state, testCount) => ({ ...state, testCount }))
    storeDispatch('testCountSet', 5)
    intents.testCountAdd(1, 2)
    expect(store.getState().testCount).toBe(8)
    expect(dispatch(intentRegistry.action('testCountDouble')())).toBe('doubled')
    dispatch(intentRegistry.action('testCountSet')(1))
    expect(store.getState().testCount).toBe(1)

    const state = store.getState()
    dispatch('testCountDouble')
    expect(store.getState()).toBe(state)
  })

  it('keep the first operation registered under a name', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    intentRegistry.intent('testCountDouble', () => 'other')
    expect(intents.testCountDouble()).toBe('doubled')
    expect(warn).toHaveBeenCalledWith('[ERROR]: intent already exists on testCountDouble')
  })
})

describe('slices', () => {
  it('answer with their start value until their first action and after a reset', () => {
    const start = shapes.getState()
    expect('testShapes' in store.getState()).toBe(false)
    const setTitle = shapes.defineSetterAction('setTitle', 'title')
    setTitle('Plan')
    expect(store.getState().testShapes).toEqual({ byId: {}, title: 'Plan' })
    shapes.resetToInitialState()
    expect(shapes.getState()).toEqual(start)
    expect(shapes.getState()).not.toBe(start)

    empty.setState(null)
    empty.defineSetterAction('setX', 'x')(4)
    expect(store.getState().testEmpty).toEqual({ x: 4 })
  })

  it('take over what was saved for them when their code comes late', async () => {
    const before = store.getState()
    const saved = { _persist: { version: 1, rehydrated: true }, testLate: { size: 7, title: 3 } }
    setWholeState({ ...before, ...saved } as typeof before)
    // What parsing needs may stand further down in the owner's file.
    let isFileRead = false
    const load = (stored: unknown) => ({ size: isFileRead ? (stored as { size: number }).size : 0 })
    const late = defineStore(store, { key: 'testLate', initialState: { size: 1 }, persist: { load }, reach: 'window' })
    isFileRead = true
    expect(late.getState()).toEqual({ size: 7 })
    await Promise.resolve()
    expect(store.getState().testLate).toEqual({ size: 7 })
    setWholeState(before)
  })

  it('answer the actions of others', () => {
    const rename = shapes.defineSliceAction('rename', (state, title: string) => ({ ...state, title }))
    empty.handleExternalAction(
      rename,
      empty.mapState((_, title: string) => ({ x: title.length })),
    )
    rename('four')
    expect([shapes.getState().title, empty.getState()]).toEqual(['four', { x: 4 }])
  })

  it('send their actions as far as their value reaches, unless the action says it itself', () => {
    const shared = defineStore(store, { key: 'testEmpty', initialState: null, persist: false, reach: 'windows' })
    const isQuiet = (slice: typeof empty, noBroadcast?: boolean) =>
      slice.defineSliceAction('a', (state) => state, { noBroadcast }).toBeDispatched().noBroadcast
    expect([isQuiet(empty), isQuiet(empty, false), isQuiet(shared), isQuiet(shared, true)]).toEqual([
      true,
      false,
      false,
      true,
    ])
  })
})

describe('collections', () => {
  const a = { id: 'a', size: 1 }
  const b = { id: 'b', size: 2 }
  const items = defineIdCollection(shapes, 'byId')

  it('change one record and keep the others', () => {
    let state = items.setItems([a, b])(createLegacyRootState())
    const untouched = state
    state = items.updateAt('b', (item) => ({ id: 'b', size: (item?.size ?? 0) * 10 }))(state)
    expect(items.getItem('b')(state)).toEqual({ id: 'b', size: 20 })
    expect(items.getItem('a')(state)).toBe(a)
    expect(items.getItem('b')(untouched)).toBe(b)
    expect(items.getIds(items.removeItem('a')(state))).toEqual(['b'])
    expect(items.getAll(items.clear(state))).toEqual({})
  })

  it('give the default for a missing record, and report missing records to store', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue()
    const byKey = defineCollection(shapes, 'byId', { defaultItem: b })
    const state = items.setItems([a, null])(createLegacyRootState())
    expect(error).toHaveBeenCalledTimes(1)
    expect(byKey.getItem('missing')(state)).toBe(b)
    expect(items.getItem('missing')(state)).toBeNull()
    expect(items.setItem(undefined)(state)).toBe(state)
    error.mockRestore()
  })
})
