import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { Queries } from '../database/database'
import { recordAccountEvent } from '../documents/events'
import { type AccountCall, forNamed, type Routes, readBody } from '../http/call'
import { notFound } from '../http/failures'
import { isShortText, maybe } from '../http/field-checks'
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
  return keptItems(db, userId, 'toolbar').put({ id: toolbar.id, record: toolbar })
}

const save = ({ db, caller }: AccountCall, toolbar: Toolbar) =>
  db.transaction().execute(async (transaction) => {
    await keptItems(transaction, caller.id, 'toolbar').put({ id: toolbar.id, record: toolbar })
    await recordAccountEvent(transaction, caller.id, { actionPerformed: 'ToolbarSaved', ...toolbar })
  })

async function find({ db, caller, params }: AccountCall): Promise<Toolbar> {
  const toolbar = await keptItems(db, caller.id, 'toolbar').find(params.toolbarId ?? '')
  if (!toolbar) throw notFound()
  return toolbar as unknown as Toolbar
}

export const toolbarRoutes: Routes = {
  'GET /api/v1/users/me/toolbars': forNamed(async ({ db, caller }) => ({
    toolbars: (await keptItems(db, caller.id, 'toolbar').list()).map(({ record }) => record),
  })),
  'POST /api/v1/users/me/toolbars': forNamed(async (call) => save(call, await readBody(call, isToolbar))),
  'GET /api/v1/users/me/toolbars/:toolbarId': forNamed(async (call) => ({ toolbars: [await find(call)] })),
  'PUT /api/v1/users/me/toolbars/:toolbarId': forNamed(async (call) => {
    const naming = await readBody<Partial<Toolbar>>(call, isNaming)
    const toolbar = await find(call)
    await save(call, { ...toolbar, name: naming.name ?? toolbar.name, icon: naming.icon ?? toolbar.icon })
  }),
  'PUT /api/v1/users/me/toolbars/:toolbarId/tools': forNamed(async (call) => {
    const tools = await readBody<object[]>(call, isTools)
    await save(call, { ...(await find(call)), tools })
  }),
  'DELETE /api/v1/users/me/toolbars/:toolbarId': forNamed(async ({ db, caller, params }) => {
    const { toolbarId = '' } = params
    await db.transaction().execute(async (transaction) => {
      await keptItems(transaction, caller.id, 'toolbar').remove([toolbarId])
      await recordAccountEvent(transaction, caller.id, { actionPerformed: 'ToolbarDeleted', id: toolbarId })
    })
  }),
}
