import { beforeEach, describe, expect, it } from 'vitest'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { dispatch, getState } from '@/core/store/access'
import '@/core/store/store'
import { canvasPageSelectionSet, hasAnySelection } from '@/documents/annotations/selection'
import { addDocument } from '@/documents/store/documents-slice'
import { MARKUP_GROUPS, SELECTION_TOOLS, TOOLS_BY_GROUP, toolGroupOf } from './tool-groups'
import {
  putToolAway,
  selectGroupTool,
  selectIsGroupToolResting,
  selectOpenGroup,
  selectSelectionTool,
  takeGroupTool,
  takeSelectionTool,
  toggleGroup,
} from './tool-selection'

const mine = { documentId: 'mine' }
const readOnly = { documentId: 'read-only' }

beforeEach(() => {
  addDocument({ id: 'mine', title: 'Plan', role: 'owner' })
  addDocument({ id: 'read-only', title: 'Plan', role: 'reader' })
  dispatch('canvasSetTools', TOOL_CATALOGUE)
  dispatch('canvasCurrentToolSet', 'pan')
  dispatch('uiSet', 'groupSettings', {})
  dispatch('uiSet', 'activeToolGroup', null)
})

const now = () => {
  const state = getState()
  const group = selectOpenGroup(state)
  return [selectCurrentTool(state), group, group && selectGroupTool(state, group)]
}

it('offers what has something behind it, in the order of the tools', () => {
  expect(SELECTION_TOOLS).toEqual(['select', 'lassoSelect', 'textSelect', 'eraserSelect'])
  expect(TOOLS_BY_GROUP.pen).toEqual(['ink', 'highlighter', 'tape', 'eraser'])
  expect(MARKUP_GROUPS).toEqual(['pen', 'shape', 'text', 'measure', 'insert'])
  expect(['pan', 'note', 'rectangleArea', 'eraserSelect', 'eraser'].map(toolGroupOf)).toEqual([
    null,
    null,
    null,
    'select',
    'pen',
  ])
})

describe('the groups', () => {
  it('remember their tools, put them away first, and then close', () => {
    dispatch(toggleGroup('pen', mine))
    expect(now()).toEqual(['pan', 'pen', null])
    dispatch(takeGroupTool('pen', 'ink', mine))
    dispatch(toggleGroup('shape', mine))
    expect(now()).toEqual(['pan', 'shape', null])
    dispatch(toggleGroup('pen', mine))
    expect(now()).toEqual(['ink', 'pen', 'ink'])
    dispatch(putToolAway(mine))
    expect(now()).toEqual(['pan', 'pen', null])
    dispatch(putToolAway(mine))
    expect(now()).toEqual(['pan', null, null])
  })

  it('bring back their tools with nothing selected that could be in the way', () => {
    dispatch(takeGroupTool('text', 'text', mine))
    dispatch(takeGroupTool('shape', 'cloud', mine))
    canvasPageSelectionSet({ ...mine, pageId: 'page', page: 1 }, ['cloud'])
    dispatch(toggleGroup('text', mine))
    expect([selectCurrentTool(getState()), hasAnySelection(getState())]).toEqual(['text', false])
    canvasPageSelectionSet({ ...mine, pageId: 'page', page: 1 }, ['text'])
    dispatch(toggleGroup('text', mine))
    expect([selectCurrentTool(getState()), hasAnySelection(getState())]).toEqual(['pan', true])
  })

  it('follow a tool that is taken by its key, and let it rest while another one is in hand', () => {
    dispatch(setCurrentTool('length'))
    expect(now()).toEqual(['length', 'measure', 'length'])
    dispatch(takeSelectionTool('lassoSelect', mine))
    expect(selectIsGroupToolResting(getState())).toBe(true)
    expect(now()).toEqual(['lassoSelect', 'measure', 'length'])
    dispatch(toggleGroup('measure', mine))
    expect(now()).toEqual(['pan', null, null])
    expect(selectSelectionTool(getState(), mine)).toBe('lassoSelect')
  })

  it('open to a reader, who keeps the tool in hand', () => {
    dispatch(takeGroupTool('pen', 'ink', mine))
    dispatch(toggleGroup('pen', mine))
    dispatch(takeSelectionTool('eraserSelect', mine))
    dispatch(setCurrentTool('textSelect'))
    dispatch(toggleGroup('pen', readOnly))
    expect(now()).toEqual(['textSelect', 'pen', 'ink'])
    dispatch(setCurrentTool('pan'))
    expect(selectSelectionTool(getState(), readOnly)).toBe('select')
  })
})
