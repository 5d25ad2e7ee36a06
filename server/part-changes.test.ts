/*
 * Checks how the server treats changes that name only some fields of a record: what they leave out
 * is kept, changes at the same moment don't undo each other, and records stay within a size. It
 * also covers tags that refuse a whole made from an older state. All tests share one server and
 * mostly one account; those about documents upload their own, while toolbars and settings belong
 * to the account itself.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { keptItems } from './collections/kept-items'
import { pageOf, upload } from './testing/documents'
import { type Caller, startTestServer } from './testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
})
afterAll(() => server.stop())

/**
 * Takes the newest event of all, whoever caused it, so it has to be read right after the call in
 * question has been awaited.
 */
const lastEvent = async () =>
  (await server.db.selectFrom('events').select('payload').orderBy('created', 'desc').limit(1).executeTakeFirstOrThrow())
    .payload

const SCALE = {
  precision: 2,
  fromValue: 1,
  toValue: 20,
  fromUnit: 'Millimeters',
  toUnit: 'Meters',
  displayUnit: 'Feet',
}

it('keeps what a call leaves out, also while others change the rest', async () => {
  const { id, page } = await upload(ann)
  const layer = { id: newId(), label: 'Walls', type: 'Public', parentId: 'a', index: 3 }
  const bookmark = { id: newId(), title: 'Roof', targetPage: page, parent: 'a', index: 1, scale: 2 }
  const document = `/api/v1/documents/${id}`
  // Sends the id and just the given fields, so an Update with { title } says nothing about parent,
  // index or scale.
  const act = (bookmarkAction: string, change: object) =>
    ann('POST', `${document}/data/bookmarks`, [{ bookmarkAction, bookmark: { id: bookmark.id, ...change } }])
  await ann('POST', `${document}/layers`, layer)
  await act('Add', bookmark)
  await ann('PUT', `${document}/data/${page}/calibration`, SCALE)

  // Two changes for each of three records, each pair touching different fields. If the server read
  // a record, changed it and wrote it back without keeping others out, one change of a pair could
  // be lost.
  await Promise.all([
    ann('PUT', `${document}/layers/${layer.id}`, { label: 'Doors' }),
    ann('PUT', `${document}/layers/${layer.id}`, { parentId: null }),
    act('Update', { title: 'Floor' }),
    act('Update', { parent: null, scale: null }),
    ann('PUT', `${document}/data/${page}/calibration`, { precision: 4 }),
    ann('PUT', `${document}/data/${page}/calibration`, { displayUnit: 'Inches' }),
  ])
  const { layers } = (await ann('GET', `${document}/layers`)).body
  // The null has removed parentId altogether, while type and index, which neither change
  // mentioned, are still there.
  expect(layers.at(-1)).toEqual({ id: layer.id, label: 'Doors', type: 'Public', index: 3, ownerId: expect.anything() })
  const { bookmarks } = (await ann('GET', `${document}/data/bookmarks`)).body
  // For a bookmark null has two effects: parent stays as null, but scale is gone.
  expect(bookmarks).toEqual([{ id: bookmark.id, title: 'Floor', targetPage: page, parent: null, index: 1 }])
  const { calibration } = (await ann('GET', `${document}/data/${page}/calibration`)).body
  expect(calibration).toEqual({ ...SCALE, precision: 4, displayUnit: 'Inches' })

  // Sent with all its other fields, a layer is taken as a whole. A missing parentId then means
  // that it has left its group, whereas the short changes above kept what they left out.
  const { parentId: _outOfItsGroup, ...whole } = layer
  await ann('PUT', `${document}/layers/${layer.id}`, layer)
  await ann('PUT', `${document}/layers/${layer.id}`, whole)
  expect((await ann('GET', `${document}/layers`)).body.layers.at(-1)).toEqual({ ...whole, ownerId: expect.anything() })

  expect((await act('Update', { title: 7 })).status).toBe(400)
  await act('Update', { title: 'Cellar' })
  // The event carries the whole bookmark, not just the new title: targetPage wasn't part of the
  // change.
  expect(await lastEvent()).toMatchObject({ bookmark: { title: 'Cellar', targetPage: page } })
  await act('Delete', {})
  // Changing a bookmark that is already deleted is no failure, but it must not bring it back, as
  // the empty list shows.
  expect((await act('Update', { title: 'Back again' })).status).toBe(204)
  expect((await ann('GET', `${document}/data/bookmarks`)).body.bookmarks).toEqual([])
})

it('lets no record grow without end by small changes', async () => {
  const { id, page } = await upload(ann)
  const document = `/api/v1/documents/${id}`
  const bookmark = { id: newId(), title: 'Roof', targetPage: page, index: 1 }
  const layer = { id: newId(), label: 'Walls', type: 'Public' }
  await ann('POST', `${document}/layers`, layer)
  await ann('POST', `${document}/data/bookmarks`, [{ bookmarkAction: 'Add', bookmark }])
  await ann('PUT', `${document}/data/${page}/calibration`, SCALE)
  // One function for each kind of record, so that the loop below can send the same fields to all
  // three.
  const changes: ((fields: object) => ReturnType<Caller>)[] = [
    (fields) => ann('PUT', `${document}/layers/${layer.id}`, fields),
    (fields) =>
      ann('POST', `${document}/data/bookmarks`, [
        { bookmarkAction: 'Update', bookmark: { id: bookmark.id, ...fields } },
      ]),
    (fields) => ann('PUT', `${document}/data/calibrations`, { calibration: fields }),
  ]
  for (const change of changes) {
    let status = 204
    // Each round adds a field with a new name and 700 characters, at most 20 × 700 = 14,000 in
    // all. A single change is small, so the refusal has to come from the size of the merged
    // record. The loop ends at the first one.
    for (let field = 0; field < 20 && status < 400; field++)
      status = (await change({ [`further${field}`]: 'x'.repeat(700) })).status
    expect(status).toBe(400)
  }
  // 2 ** 25 is 33,554,432 characters. This goes to the store directly, without a request, so the
  // store has to refuse it by itself.
  const record = { name: 'x'.repeat(2 ** 25) }
  await expect(keptItems(server.db, 'ann', 'signature').put({ id: 's', record })).rejects.toThrow('too large')
})

it('gives all pages a scale at once, and one that nobody chose only where there is none', async () => {
  const { id, page } = await upload(ann)
  const second = pageOf(id, 1)
  await ann('POST', `/api/v1/documents/${id}/pages`, {
    commands: [{ PageId: second.id, CommandType: 'AddPage', Page: second }],
  })
  const scales = `/api/v1/documents/${id}/data/calibrations`
  const other = { ...SCALE, toValue: 50, title: '1:50' }
  // With pageIds just the named page gets the scale; the calls without them reach every page.
  await ann('PUT', scales, { pageIds: [page], calibration: other })
  // Marked as chosen by nobody, it may fill a gap but not replace a scale. The first page
  // therefore keeps 1:50 and the second, which had none, takes this one. The route for a single
  // page keeps to the same rule and answers with the scale that stayed.
  const unchosen = { ...SCALE, toValue: 1, isImplicit: true, isChosen: false }
  const { body } = await ann('PUT', scales, { calibration: unchosen })
  expect(body).toEqual({ calibrations: { [page]: other, [second.id]: unchosen } })
  expect((await ann('PUT', `/api/v1/documents/${id}/data/${page}/calibration`, unchosen)).body.calibration).toEqual(
    other,
  )

  // A chosen scale replaces the old one entirely: the title of the first page's scale doesn't
  // survive.
  await ann('PUT', scales, { calibration: SCALE })
  expect((await ann('GET', scales)).body).toEqual({ calibrations: { [page]: SCALE, [second.id]: SCALE } })
  // An empty scale takes it away from all pages.
  await ann('PUT', scales, { calibration: {} })
  expect((await ann('GET', scales)).body).toEqual({ calibrations: {} })
})

it('refuses a whole that was made from an older one, but not if it is stored already', async () => {
  const toolbars = '/api/v1/users/me/toolbars'
  const [{ id, eTag }] = (await ann('GET', toolbars)).body.toolbars
  const put = (tools: object[], tag?: string) =>
    ann('PUT', `${toolbars}/${id}/tools`, tools, tag ? { 'If-Match': tag } : {})
  // The tag was read before this new name and still works for the tools below, so renaming doesn't
  // make it old.
  await ann('PUT', `${toolbars}/${id}`, { name: 'Pens' })
  // The keys are out of alphabetical order, also in the inner object, so a store that sorts them
  // must still recognise the same tools when they are sent again.
  const first = [{ Width: 2, Id: '1', Deep: { b: 1, a: 2 } }]
  const answer = await put(first, eTag)
  expect(answer.status).toBe(200)
  // The tag is old by now, but the same tools are stored already, so a repeated call succeeds.
  // Other tools with that tag get 412.
  expect((await put(first, eTag)).status).toBe(200)
  expect((await put([{ Id: '2' }], eTag)).status).toBe(412)
  const { headers, body } = await ann('GET', `${toolbars}/${id}`)
  expect(body.toolbars).toEqual([{ id, name: 'Pens', icon: 'star', tools: first, eTag: answer.body.toolbars[0].eTag }])
  expect((await put([{ Id: '2' }], headers.get('ETag') ?? '')).status).toBe(200)
  expect(await lastEvent()).toMatchObject({ actionPerformed: 'ToolbarSaved', name: 'Pens', eTag: expect.any(String) })

  const settings = '/api/v1/users/me/settings'
  const { eTag: tree } = (await ann('GET', settings)).body
  // Uses the tag from the beginning unless told otherwise, which makes it an old one after the
  // first save.
  const save = (changed: object, tag = tree) => ann('POST', settings, { settings: changed }, { 'If-Match': tag })
  expect((await save({ tagFolderHierarchy: '["A"]' })).status).toBe(200)
  expect(await lastEvent()).toMatchObject({
    actionPerformed: 'SettingsChanged',
    settings: { tagFolderHierarchy: '["A"]' },
  })
  expect((await save({ tagFolderHierarchy: '["B"]' })).status).toBe(412)
  // The old tag doesn't stop this save: the theme is taken, though the hierarchy was refused with
  // the same tag just before. Its answer brings the tag that the next hierarchy needs.
  const { body: saved } = await save({ theme: 'dark' })
  expect((await save({ tagFolderHierarchy: '["A","B"]' }, saved.eTag)).status).toBe(200)
  const { tagFolderHierarchy, theme } = (await ann('GET', settings)).body.settings
  expect([tagFolderHierarchy, theme]).toEqual(['["A","B"]', 'dark'])
})

it('keeps the rest of a profile, a signature and a saved markup', async () => {
  const ben = await server.register('ben')
  const profile = '/identity/api/v2/profile'
  // Three changes at once to one profile, each with another field. The name is sent as givenName
  // and read as firstName, and the last name from registering has to remain.
  await Promise.all([
    ben('POST', profile, { givenName: 'Benno' }),
    ben('POST', profile, { company: 'Plans' }),
    ben('POST', profile, { secondaryEmail: null }),
  ])
  expect((await ben('GET', profile)).body).toMatchObject({ firstName: 'Benno', lastName: 'Test', company: 'Plans' })

  const line = { annotationId: 'a' }
  const markup = { id: newId(), name: 'Line', tags: ['x'], revision: '1', annotations: [line] }
  const elements = '/api/v1/markupLibrary/elements'
  await ben('POST', elements, [markup])
  // The first entry renames a stored markup and keeps its tags, revision and annotations. The
  // second names an id that isn't stored and must not create anything from a name alone.
  await ben('POST', elements, [
    { id: markup.id, name: 'Arrow' },
    { id: 'gone', name: 'Gone' },
  ])
  expect((await ben('GET', elements)).body).toEqual([expect.objectContaining({ ...markup, name: 'Arrow' })])

  const signatures = '/api/v1/users/me/signatures'
  await ben('POST', signatures, { id: 's', name: 'Ben', annotations: [line] })
  // Leaves out the annotations, which have to be kept beside the new name.
  await ben('POST', signatures, { id: 's', name: 'B.' })
  expect((await ben('GET', signatures)).body.signatures).toEqual([{ id: 's', name: 'B.', annotations: [line] }])
})
