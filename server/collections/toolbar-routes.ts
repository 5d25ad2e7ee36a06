import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { Queries } from '../database/database'
import { recordAccountEvent } from '../documents/events'
import { type AccountCall, forNamed, type Routes, readBody } from '../http/call'
import { answerTagged, refuseOutdated, tagOf } from '../http/entity-tags'
import { notFound } from '../http/failures'
import { isShortText, maybe } from '../http/field-checks'
import { answerList } from '../http/long-answers'
import { changeAccount } from '../identity/account-changes'
import { keptItems } from './kept-items'

interface Toolbar {
  readonly id: string
  readonly name: string
  readonly icon: string
  readonly tools: readonly object[]
}

/** "<account>:tools" is the one that everybody has from the start. */
const isToolbarId: Check = (value) => typeof value === 'string' && /^[\w:-]{1,110}$/.test(value)
const isTools = isListOf(isPlainObject)
const isToolbar = hasFields({ id: isToolbarId, name: isShortText(255), icon: isText, tools: isTools })
const isNaming = hasFields({ name: maybe(isShortText(255)), icon: maybe(isText) })

/** Without one of its own, an account would never take over what a guest has laid out. */
export const createFirstToolbar = (db: Queries, userId: string) => {
  const toolbar: Toolbar = { id: `${userId}:tools`, name: 'Web Favorite Toolbar', icon: 'star', tools: [] }
  return keptItems<Toolbar>(db, userId, 'toolbar').put({ id: toolbar.id, record: toolbar })
}

/** With the tag of its tools, which go up as a whole */
const toApi = (record: Toolbar) => ({ ...record, eTag: tagOf(record.tools) })

const answerOne = (toolbar: ReturnType<typeof toApi>) => answerTagged({ toolbars: [toolbar] }, toolbar.eTag)

/** Changes the toolbar as it is stored now. Whoever needs one that is there says so by reading it. */
const change = ({ db, caller }: AccountCall, id: string, make: (stored: Toolbar | undefined) => Toolbar) =>
  changeAccount(db, caller.id, async (transaction) => {
    const toolbars = keptItems<Toolbar>(transaction, caller.id, 'toolbar')
    const toolbar = toApi(await toolbars.put({ id, record: make(await toolbars.find(id)) }))
    await recordAccountEvent(transaction, caller.id, { actionPerformed: 'ToolbarSaved', ...toolbar })
    return answerOne(toolbar)
  })

function required(toolbar: Toolbar | undefined): Toolbar {
  if (!toolbar) throw notFound()
  return toolbar
}

export const toolbarRoutes: Routes = {
  'GET /api/v1/users/me/toolbars': forNamed((call) =>
    answerList(call, '{"toolbars":[', keptItems(call.db, call.caller.id, 'toolbar').portions(), ']}', ({ text }) =>
      JSON.stringify(toApi(JSON.parse(text) as Toolbar)),
    ),
  ),
  'POST /api/v1/users/me/toolbars': forNamed(async (call) => {
    const { id, name, icon, tools } = await readBody<Toolbar>(call, isToolbar)
    return change(call, id, (stored) => {
      refuseOutdated(call, stored?.tools, tools)
      return { id, name, icon, tools }
    })
  }),
  'GET /api/v1/users/me/toolbars/:toolbarId': forNamed(async ({ db, caller, params }) =>
    answerOne(toApi(required(await keptItems<Toolbar>(db, caller.id, 'toolbar').find(params.toolbarId ?? '')))),
  ),
  'PUT /api/v1/users/me/toolbars/:toolbarId': forNamed(async (call) => {
    const { name, icon } = await readBody<Partial<Toolbar>>(call, isNaming)
    return change(call, call.params.toolbarId ?? '', (stored) => {
      const toolbar = required(stored)
      return { ...toolbar, name: name ?? toolbar.name, icon: icon ?? toolbar.icon }
    })
  }),
  'PUT /api/v1/users/me/toolbars/:toolbarId/tools': forNamed(async (call) => {
    const tools = await readBody<object[]>(call, isTools)
    return change(call, call.params.toolbarId ?? '', (stored) => {
      const toolbar = required(stored)
      refuseOutdated(call, toolbar.tools, tools)
      return { ...toolbar, tools }
    })
  }),
  'DELETE /api/v1/users/me/toolbars/:toolbarId': forNamed(async ({ db, caller, params }) => {
    const { toolbarId = '' } = params
    await changeAccount(db, caller.id, async (transaction) => {
      await keptItems(transaction, caller.id, 'toolbar').remove([toolbarId])
      await recordAccountEvent(transaction, caller.id, { actionPerformed: 'ToolbarDeleted', id: toolbarId })
    })
  }),
}
