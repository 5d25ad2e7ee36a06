/*
 * Drives a running server through its HTTP interface and checks what one person may see and change
 * of another's documents, markups, links and files. One server with one database serves the whole
 * run, and ann and ben stay the same two accounts, so what a test leaves behind is still there for
 * the next. Tests therefore upload documents of their own and look for their ids. Where a request
 * can't bring about the situation, such as a held lock, a sent mail or a full disk, they reach
 * into server.db directly.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import { sql } from 'kysely'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { newId } from '@/core/values/ids'
import { ONE_PAGE, pageOf, post, share, upload } from './testing/documents'
import { type Caller, startTestServer } from './testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
let ben: Caller
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  ben = await server.register('ben')
})
afterAll(() => server.stop())

/**
 * Each call makes a new id, so two calls mean two markups. Fields in more come last and win, which
 * lets a test replace even the type.
 */
const markup = (more: object = {}) => ({ annotationId: newId(), type: 'Ink', ...more })

describe('documents', () => {
  // The upload is sent a second time with the same id, as a client does that missed the first
  // answer. It has to count as success and leave one document.
  it('are found again, with their pages, file and picture', async () => {
    const { id, document } = await upload(ann, 'Garden')
    // The answer got lost.
    expect(await ann('POST', '/api/v2/documents', document)).toMatchObject({ status: 200 })
    const { body } = await ann('GET', '/api/v1/documents')
    // Looks for one entry among others, because ann's list also holds what other tests uploaded.
    expect(body.documents).toContainEqual(expect.objectContaining({ id, title: 'Garden', pageCount: 1, role: 'Owner' }))

    const found = (await ann('GET', `/api/v1/documents/${id}`)).body.document
    // An array given to toMatchObject must agree in length too, so this also proves that sending
    // the document twice didn't double its page.
    expect(found.pages).toMatchObject([{ ...document.pages[0], revision: 1 }])
    const { uri } = (await ann('GET', `/api/v1/documents/${id}/uri`)).body
    const file = await fetch(uri)
    expect(await file.text()).toBe(ONE_PAGE)
    const picture = await fetch(found.thumbnail)
    expect([picture.status, picture.headers.get('Content-Type')]).toEqual([200, 'image/png'])
    // On a shared computer, the next person would find them in the browser's cache.
    expect([file, picture].map(({ headers }) => headers.get('Cache-Control'))).toEqual(['no-store', 'no-store'])
  })

  it('have a picture that follows their first page as it is turned', async () => {
    const { id, page, document } = await upload(ann)
    // A PNG starts with 8 bytes of signature, then 4 of length and 4 of chunk type. Width and
    // height follow as big-endian numbers at bytes 16 and 20, so the size can be read without
    // decoding the picture.
    const sizeOfPicture = async () => {
      const { thumbnail, thumbnails } = (await ann('GET', `/api/v1/documents/${id}`)).body.document
      // With one page, the list of pictures holds just the one that stands for the document. The
      // address is read anew on each call, since it may differ after the page was turned.
      expect(thumbnails).toEqual([thumbnail])
      const png = Buffer.from(await (await fetch(thumbnail)).arrayBuffer())
      return [png.readUInt32BE(16), png.readUInt32BE(20)]
    }
    expect(await sizeOfPicture()).toEqual([384, 512])
    const Page = { ...document.pages[0], rotation: 90 }
    // A fresh page has revision 1, and an update has to name the revision it was made from. The
    // whole page is sent, not only its rotation.
    const command = { CommandType: 'UpdatePage', PageId: page, Page, CurrentRevision: 1 }
    await ann('POST', `/api/v1/documents/${id}/pages`, { commands: [command] })
    // A quarter turn swaps the sides: 384 by 512 becomes 512 by 384.
    expect(await sizeOfPicture()).toEqual([512, 384])
  })

  it('are nobody else’s', async () => {
    const { id, page } = await upload(ann)
    // The status depends on who asks: a signed-in stranger gets 403, somebody without a token 401.
    // The file asked for by its own id gives 404, as if it weren't there.
    const addresses = [`/api/v1/documents/${id}`, `/api/v1/documents/${id}/uri`, `/api/v1/documents/${id}/layers`]
    for (const address of addresses) expect(await ben('GET', address)).toMatchObject({ status: 403 })
    expect(await server.guest('GET', `/api/v1/documents/${id}`)).toMatchObject({ status: 401 })
    expect(await ben('GET', `/api/v1/resources/${id}`)).toMatchObject({ status: 404 })
    // The helper post gives the bare status when the whole request is refused, and the result of
    // the single command otherwise. Both forms are compared throughout these tests.
    expect(await post(ben, { id, page }, 'AddAnnot', markup())).toBe(403)
    // Nor by naming its file in a document of one's own
    const stolen = { id: newId(), name: 'Mine', resourceId: id, pages: [pageOf(id)] }
    expect(await ben('POST', '/api/v2/documents', stolen)).toMatchObject({ status: 403 })
    // A file can be named in two places, by the document and by each page. Here the page names
    // ben's own file and only the document names ann's, so checking the pages alone would let it
    // through.
    const own = await upload(ben)
    const measured = { id: newId(), name: 'Mine', resourceId: id, pages: [pageOf(own.id)] }
    expect(await ben('POST', '/api/v2/documents', measured)).toMatchObject({ status: 403 })
    // The document is ben's own, so the request itself is accepted. Only the command that refers
    // to ann's file fails.
    expect(await post(ben, own, 'AddAnnot', markup({ resourceReferences: [id] }))).toMatchObject({ isSuccess: false })
  })

  it('wait in the trash, come back, or go for good', async () => {
    const { id } = await upload(ann)
    const token = await share(ann, id, 'Reader')
    // Opening the link is what gives ben his access; from here on he asks for the document by its
    // id.
    await ben('GET', `/api/v1/documents/links/${token}`)
    expect(await ann('DELETE', `/api/v1/documents/${id}`)).toMatchObject({ status: 204 })
    expect(await ben('GET', `/api/v1/documents/${id}`)).toMatchObject({ status: 404 })
    const trash = await ann('GET', '/api/v1/documents/deleted')
    // Matches a list of exactly one, so ann's trash must be empty before this test. A test placed
    // earlier must not leave a document of hers there.
    expect(trash.body.documents).toMatchObject([{ id }])
    await ann('POST', `/api/v1/documents/${id}/restore`)
    // Ben hasn't opened the link again: what was shared outlasts the time in the trash.
    expect(await ben('GET', `/api/v1/documents/${id}`)).toMatchObject({ status: 200 })
    // Deleting for good works only from the trash. The document has just been restored, hence the
    // conflict.
    expect(await ann('DELETE', `/api/v1/documents/${id}/permanent`)).toMatchObject({ status: 409 })
    await ann('DELETE', `/api/v1/documents/${id}`)
    // Another device has put this one there, and taken that one out.
    const [unseen, restored] = [await upload(ann), await upload(ann)]
    await ann('DELETE', `/api/v1/documents/${unseen.id}`)
    // Names what the person saw when emptying the trash. Of the two, restored isn't in the trash
    // and stays, while id goes. The third, unseen, is in the trash but not named, so it has to
    // stay as well.
    const shown = { documentIds: [restored.id, id] }
    expect((await ann('POST', '/api/v1/documents/deleted/empty', shown)).body).toEqual({ documentIds: [id] })
    expect(await ann('GET', `/api/v1/documents/${id}`)).toMatchObject({ status: 404 })
    expect(await ann('GET', `/api/v1/documents/${restored.id}`)).toMatchObject({ status: 200 })
    // Without a list, whatever is in the trash goes. By now that is only unseen.
    expect((await ann('POST', '/api/v1/documents/deleted/empty')).body).toEqual({ documentIds: [unseen.id] })
  })

  it('give each page a place of its own, wherever several people put theirs', async () => {
    const { id, page, document } = await upload(ann)
    // Two pages ask for the same place, 512, as happens when two people insert after the same page
    // without knowing of each other.
    const [first, second, last] = [pageOf(id, 512), pageOf(id, 512), pageOf(id, 1024)]
    const add = (...pages: ReturnType<typeof pageOf>[]) =>
      pages.map((added) => ({ CommandType: 'AddPage', PageId: added.id, Page: added }))
    const send = (commands: object[]) => ann('POST', `/api/v1/documents/${id}/pages`, { commands })
    const places = async () => {
      const { pages } = (await ann('GET', `/api/v1/documents/${id}`)).body.document
      return pages.map((one: { id: string; index: number }) => [one.id, one.index])
    }
    await send(add(first, last))
    await send(add(second))
    // The first page to come keeps 512. The second finds it taken and gets the middle between it
    // and the next page: (512 + 1024) / 2 = 768.
    const between = [
      [first.id, 512],
      [second.id, 768],
    ]
    expect(await places()).toEqual([[page, 0], ...between, [last.id, 1024]])
    // Puts a page at another index and leaves the rest of it as it was. Revision 1 fits both pages
    // moved below, as neither has been changed since it was added.
    const move = (moved: object, PageId: string, index: number) => ({
      CommandType: 'UpdatePage',
      PageId,
      Page: { ...moved, index },
      CurrentRevision: 1,
    })
    // Those that change places keep them.
    await send([move(document.pages[0] ?? {}, page, 1024), move(last, last.id, 0)])
    // Within one request, each of the two moves to an index the other still holds. Handled one by
    // one as if the place were taken, they would end up beside it instead of at exactly 0 and
    // 1024.
    expect(await places()).toEqual([[last.id, 0], ...between, [page, 1024]])
  })

  it('whose changes wait keep nobody waiting who works on another one', async () => {
    const [locked, other] = [await upload(ann), await upload(ben)]
    const opened = await server.db.transaction().execute(async (transaction) => {
      // Locks the row of ann's document until the transaction ends, so requests that need to
      // change it have to wait.
      await sql`select from documents where id = ${locked.id} for update`.execute(transaction)
      const waits = Array.from({ length: 40 }, () => ann('PUT', `/api/v1/documents/recent/${locked.id}`))
      // These must be answered while the forty still wait, because the transaction can't end
      // before the loop does. If waiting requests used up what ben's need, the test would hang
      // here.
      for (let i = 0; i < 5; i++)
        expect(await ben('PUT', `/api/v1/documents/recent/${other.id}`)).toMatchObject({ status: 204 })
      // The promises are handed out in an array and not awaited inside. Awaiting them here would
      // never end: they wait for the lock, and the lock goes only when this function returns.
      return waits
    })
    expect((await Promise.all(opened)).every(({ status }) => status === 204)).toBe(true)
  })

  it('never lose their last page, and take none whose file hasn’t come', async () => {
    const { id, page } = await upload(ann)
    const second = pageOf(id, 1024)
    const send = async (...commands: object[]) =>
      (await ann('POST', `/api/v1/documents/${id}/pages`, { commands })).body
    const remove = (PageId: string) => send({ CommandType: 'DeletePage', PageId, CurrentRevision: 1 })
    await send({ CommandType: 'AddPage', PageId: second.id, Page: second })
    // Both pages are deleted at the same moment. Each request alone would be fine, as two pages
    // exist, so the server has to decide them one after the other.
    const answers = await Promise.all([remove(page), remove(second.id)])
    // Which request wins is open, so the successful answer is sorted to the front. Looking at one
    // of the two compared is enough, since exactly one is expected to succeed.
    expect(answers.map(({ pages }) => pages[0]).toSorted((one) => (one.success ? -1 : 1))).toEqual([
      { success: true },
      { success: false, errorCode: 'LastPage' },
    ])
    // The answer names the missing files, so a client knows what to send first. Adding a page and
    // creating a document have to report it alike.
    const missing = { errorCode: 'FileMissing', customState: { resourceIds: ['never-sent'] } }
    const lost = pageOf('never-sent', 2048)
    expect((await send({ CommandType: 'AddPage', PageId: lost.id, Page: lost })).errors).toMatchObject([missing])
    const document = { id: newId(), name: 'Lost', resourceId: 'never-sent', pages: [lost] }
    expect((await ann('POST', '/api/v2/documents', document)).body.errors).toMatchObject([missing])
  })

  it('have room for page after page at the same place', async () => {
    const { id, page } = await upload(ann)
    const last = pageOf(id, 1)
    const add = (added: object & { id: string }) =>
      ann('POST', `/api/v1/documents/${id}/pages`, {
        commands: [{ CommandType: 'AddPage', PageId: added.id, Page: added }],
      })
    const read = async (): Promise<{ id: string; index: number }[]> =>
      (await ann('GET', `/api/v1/documents/${id}`)).body.document.pages
    await add(last)
    // The page at index 1 stays last throughout, so it is left out here and put behind the others
    // at the end.
    const order = [page]
    for (let count = 0; count < 60; count++) {
      const pages = await read()
      const [before, after] = pages.slice(-2).map(({ index }) => index)
      // Halves the gap before the last page each time: 0.5, 0.75, 0.875 and so on. Doubles just
      // below 1 are 2 ** -53 apart, so if indexes stayed as sent, the 54th middle would round to
      // 1, the place of the last page. Sixty rounds go past that, and the server has to make room
      // while keeping the order.
      const next = pageOf(id, ((before ?? 0) + (after ?? 0)) / 2)
      await add(next)
      order.push(next.id)
    }
    expect((await read()).map((one) => one.id)).toEqual([...order, last.id])
  })

  it('have all their pages, scales and bookmarks, however many', async () => {
    const { id: file } = await upload(ann)
    const [id, count] = [newId(), 1100]
    // The pages all show the same file, so a long document needs no long upload.
    const pages = Array.from({ length: count }, (_, index) => pageOf(file, index))
    await ann('POST', '/api/v2/documents', { id, name: 'Long', resourceId: file, pages })
    const { document } = (await ann('GET', `/api/v1/documents/${id}`)).body
    expect(document.pages.map((page: { id: string }) => page.id)).toEqual(pages.map((page) => page.id))
    expect(document.thumbnails).toHaveLength(count)

    const units = { fromUnit: 'Centimeters', toUnit: 'Meters', displayUnit: 'Meters' }
    const calibration = { precision: 2, fromValue: 1, toValue: 5, ...units }
    // The address names no page, so the one scale goes to each of the 1100. Sorting both lists
    // below leaves the order of the keys out of the comparison.
    await ann('PUT', `/api/v1/documents/${id}/data/calibrations`, { calibration })
    const { calibrations } = (await ann('GET', `/api/v1/documents/${id}/data/calibrations`)).body
    expect(Object.keys(calibrations).sort()).toEqual(pages.map((page) => page.id).sort())

    const address = `/api/v1/documents/${id}/data/bookmarks`
    // Several at one place
    const marks = Array.from({ length: count }, (_, index) => ({ id: newId(), index: Math.floor(index / 3) }))
    // Sends the bookmarks in six requests, five of 200 and one of 100.
    for (let from = 0; from < count; from += 200) {
      const added = marks.slice(from, from + 200).map((mark) => ({ ...mark, title: 'A', targetPage: pages[0]?.id }))
      await ann(
        'POST',
        address,
        added.map((bookmark) => ({ bookmarkAction: 'Add', bookmark })),
      )
    }
    const { bookmarks } = (await ann('GET', address)).body
    // Three bookmarks share each index (0, 0, 0, 1, 1, 1 and so on), and among them the id
    // decides. Ids are compared with < and not by the rules of a language, so the order is the
    // same on every machine.
    const ordered = marks.sort((a, b) => a.index - b.index || (a.id < b.id ? -1 : 1))
    expect(bookmarks.map((mark: { id: string }) => mark.id)).toEqual(ordered.map((mark) => mark.id))
  })

  it('change all their pages or none', async () => {
    const { id, page, document } = await upload(ann)
    const added = pageOf(id, 1024)
    const add = { CommandType: 'AddPage', PageId: added.id, Page: added }
    // The page is at revision 1, so 7 can't be what the sender saw, and this command has to fail.
    const stale = { CommandType: 'UpdatePage', PageId: page, Page: document.pages[0], CurrentRevision: 7 }
    const send = (...commands: object[]) => ann('POST', `/api/v1/documents/${id}/pages`, { commands })
    // Each command gets its own answer, but success there means only that this one was in order.
    // The next line shows that the added page wasn't kept, because its neighbour failed.
    expect((await send(add, stale)).body).toEqual({ pages: [{ success: true }, { success: false }] })
    expect((await ann('GET', `/api/v1/documents/${id}`)).body.document.pages).toHaveLength(1)
    await send(add, { ...stale, CurrentRevision: 1 })
    const { pages, version } = (await ann('GET', `/api/v1/documents/${id}`)).body.document
    // The updated page goes from revision 1 to 2, and the added one starts at 1. The document's
    // version is a count of its own.
    expect([pages.map((one: { revision: number }) => one.revision), version]).toEqual([[2, 1], 2])
    const scale = {
      precision: 2,
      fromValue: 1,
      toValue: 5,
      fromUnit: 'Centimeters',
      toUnit: 'Meters',
      displayUnit: 'Meters',
    }
    await ann('PUT', `/api/v1/documents/${id}/data/${page}/calibration`, scale)
    const scales = await ann('GET', `/api/v1/documents/${id}/data/calibrations`)
    expect(scales.body).toEqual({ calibrations: { [page]: scale } })
    // Still 2, though a scale has been set in between: scales don't count as a new version. As a
    // header, the number comes as text.
    expect((await ann('HEAD', `/api/v1/documents/${id}`)).headers.get('x-document-version')).toBe('2')
  })
})

describe('markups', () => {
  it('keep their author and count their changes', async () => {
    const place = await upload(ann)
    await ben('GET', `/api/v1/documents/links/${await share(ann, place.id, 'Collaborator')}`)
    const line = markup({ color: 'red', name: 'a\0b' })
    expect(await post(ann, place, 'AddAnnot', line)).toMatchObject({ isSuccess: true })
    // A Collaborator may add markups, but changing somebody else's is forbidden.
    expect(await post(ben, place, 'UpdateAnnot', { ...line, annotationId: line.annotationId })).toMatchObject({
      error: 'Forbidden',
    })
    // With expectsRevision, the change is accepted only if currentRevision is the stored one. This
    // raises it from 1 to 2, so the same request sent again is stale, and its answer carries the
    // stored markup for the client to go on from.
    expect(await post(ann, place, 'UpdateAnnot', line, { currentRevision: 1, expectsRevision: true })).toMatchObject({
      isSuccess: true,
    })
    expect(await post(ann, place, 'UpdateAnnot', line, { currentRevision: 1, expectsRevision: true })).toMatchObject({
      errorCode: 'Stale',
      stored: { currentRevision: 2 },
    })
    const all = await ben('POST', `/api/v1/documents/${place.id}/data/annotations/fetch-batch`, { pageIds: null })
    // The zero character in the name is gone: 'a\0b' has become 'ab'. Neither the forbidden nor
    // the stale change has raised the revision.
    expect(all.body.annotations).toMatchObject([{ currentRevision: 2, annotation: { color: 'red', name: 'ab' } }])
  })

  it('on a private layer don’t exist for others', async () => {
    const place = await upload(ann)
    // Ben gets the Admin role, and ann owns the document, yet neither rank may matter for a
    // private layer.
    await ben('GET', `/api/v1/documents/links/${await share(ann, place.id, 'Admin')}`)
    const index = async (person: Caller) =>
      (await person('GET', `/api/v1/documents/${place.id}/data/${place.page}/annotations`)).body
    const before = await index(ann)
    const secret = markup()
    await post(ben, place, 'AddAnnot', secret, { layerId: 'personal' })
    // Compares the whole answer and not just the markups, so nothing else in it may betray that
    // something was added.
    expect(await index(ann)).toEqual(before)
    expect((await index(ben)).annotations).toHaveLength(1)
    // The answer is "not found", because "forbidden" would reveal that the markup exists.
    expect(await post(ann, place, 'UpdateAnnot', secret)).toMatchObject({ error: 'AnnotId-NotFound' })
    // Naming another layer in an update moves the markup there. From then on ann sees it, with the
    // revision 2 that the move gave it.
    await post(ben, place, 'UpdateAnnot', secret, { layerId: 'general' })
    expect((await index(ann)).annotations).toEqual([{ id: secret.annotationId, revision: 2 }])
  })

  it('that can’t be kept fail alone, and for good', async () => {
    const place = await upload(ann)
    const address = `/api/v1/documents/${place.id}/data`
    const isTaken = { isSuccess: true }
    // Without zeros it is fine.
    const odd = markup({ 'na\0me': '\0Ann\ud800', path: 'C:\\u0000' })
    // Arrays nested 3000 deep, built as text because a literal of that depth can't reasonably be
    // written.
    const deep = JSON.parse(`${'['.repeat(3000)}${']'.repeat(3000)}`)
    // Sent together, so that the faulty ones may be handled along with good ones. The second and
    // fourth must not suffer from their neighbours.
    const answers = await Promise.all([
      post(ann, place, 'AddAnnot', odd),
      post(ann, place, 'AddAnnot', markup()),
      post(ann, place, 'AddAnnot', markup(), { userId: 'a\0' }),
      post(ann, place, 'AddAnnot', markup()),
      post(ann, place, 'AddAnnot', markup({ deep })),
    ])
    // Faults get 400, which tells a client that sending the same again won't help. A zero in the
    // content of a markup is dropped, but one in a userId is refused.
    expect(answers).toMatchObject([isTaken, isTaken, 400, isTaken, 400])
    const { body } = await ann('POST', `${address}/annotations/fetch-batch`, {})
    const [stored] = body.annotations.filter((one: { annotationId: string }) => one.annotationId === odd.annotationId)
    // Zeros are gone from the name and its key, and so is the lone half of a surrogate pair. The
    // path holds a backslash followed by the letters u0000, which is ordinary text and has to
    // survive; cleaning the raw JSON by pattern would damage it.
    expect(stored.annotation).toMatchObject({ name: 'Ann', path: 'C:\\u0000' })

    const bookmark = { id: newId(), title: 'A', targetPage: place.page, parent: 'a\0', index: 1 }
    // Other requests that can't be accepted: no commands at all, zeros in a parent and in a
    // continuation token, and an array of a million objects where a few fields are expected. Each
    // is a fault of the sender, not of the server.
    const faulty: [string, string, unknown][] = [
      ['POST', `/api/v2/documents/${place.id}/data/bulk-annotations`, {}],
      ['POST', `${address}/bookmarks`, [{ bookmarkAction: 'Add', bookmark }]],
      ['POST', `${address}/annotations/fetch-batch`, { resumeOnPageId: 'a', continuationToken: 'a\0' }],
      ['POST', '/identity/api/v1/token/anonymous', Array.from({ length: 1_000_000 }, () => ({}))],
    ]
    // The path is compared along with the status, so a failure says which request it was.
    for (const [method, path, sent] of faulty)
      expect([path, (await ann(method, path, sent)).status]).toEqual([path, 400])
  })

  it('that are too long for one answer all come', async () => {
    const place = await upload(ann)
    const ids = Array.from({ length: 6 }, () => newId())
    // Six texts of 1.9 million characters make 11.4 million. The fetch across pages stops after
    // five, 9.5 million, and leaves the sixth for a second request.
    const text = 'x'.repeat(1_900_000)
    for (const annotationId of ids)
      await post(ann, place, 'AddAnnot', { annotationId, text } as { annotationId: string })
    const found = (body: { annotations: { annotationId: string }[] }) => body.annotations.map((one) => one.annotationId)
    const address = `/api/v1/documents/${place.id}/data`
    // Asked for by id on one page, the six come in a single answer. They are ordered by id, not by
    // when they were added.
    const onPage = await ann('POST', `${address}/${place.page}/annotations/fetch-batch`, { batchIds: ids })
    expect(found(onPage.body)).toEqual([...ids].sort())
    const first = (await ann('POST', `${address}/annotations/fetch-batch`, { pageIds: null })).body
    const { resumeOnPageId, continuationToken } = first
    // Both values go back unchanged to continue behind the last markup received. The two parts
    // joined must give each id once and in order, and the missing resumeOnPageId then says that
    // nothing is left.
    const rest = await ann('POST', `${address}/annotations/fetch-batch`, { resumeOnPageId, continuationToken })
    expect([found(first).length, [...found(first), ...found(rest.body)]]).toEqual([5, [...ids].sort()])
    expect(rest.body.resumeOnPageId).toBeUndefined()
  })

  it('sent again are there once, and many people at once lose none', async () => {
    const place = await upload(ann)
    // The command has an id of its own beside that of the markup, and both stay the same when it
    // is sent again, as after a lost answer.
    const command = { id: newId(), commandType: 'AddAnnot', page: 1, userId: '', annotId: newId() }
    const body = { commands: [{ ...command, annotation: { annotationId: command.annotId } }], resources: [] }
    const address = `/api/v1/documents/${place.id}/data/${place.page}/annotations`
    const answers = [await ann('POST', address, body), await ann('POST', address, body)]
    expect(answers.map((answer) => answer.body[0].isSuccess)).toEqual([true, true])
    const results = await Promise.all(Array.from({ length: 60 }, () => post(ann, place, 'AddAnnot', markup())))
    expect(results.every(({ isSuccess }) => isSuccess)).toBe(true)
    // One markup from the command sent twice, and sixty from the simultaneous ones.
    expect((await ann('GET', address)).body.annotations).toHaveLength(61)
  })
})

it('takes guests in by a link, and gives what they did to their later account', async () => {
  const place = await upload(ann)
  // The last argument lets people without an account use the link.
  const token = await share(ann, place.id, 'Collaborator', true)
  const guest = await server.guest('POST', `/api/v1/documents/links/${token}/anonymous`, { clientId: 'x' })
  const { userId, secret } = guest.body
  const wrong = await server.guest('POST', '/identity/api/v1/token/anonymous', { userId, secret: 'wrong' })
  expect(wrong.status).toBe(404)
  // The guest has no password; userId and secret together are exchanged for an access token. A
  // wrong secret gives 404, so it isn't told apart from an unknown guest.
  const { body } = await server.guest('POST', '/identity/api/v1/token/anonymous', { userId, secret })
  const visitor = server.callerWith(body.accessToken)
  await post(visitor, place, 'AddAnnot', markup())
  // A guest may add markups as a Collaborator but not hand the document on.
  expect(await visitor('POST', `/api/v1/documents/${place.id}/links/Reader`, { allowAnonymous: true })).toMatchObject({
    status: 403,
  })

  expect(await ben('POST', '/api/v1/users/me/claim-anonymous', { userId, secret })).toMatchObject({ status: 204 })
  // Once claimed, the guest is no longer a caller of its own: even the token handed out before
  // stops working.
  expect(await visitor('GET', '/api/v1/documents')).toMatchObject({ status: 401 })
  const { users } = (await ben('GET', `/api/v1/documents/${place.id}`)).body.document
  // Ben has taken the guest's place and role. Had he only been added, there would be three people.
  expect(users.map((person: { role: string }) => person.role).sort()).toEqual(['Collaborator', 'Owner'])
  const all = await ben('POST', `/api/v1/documents/${place.id}/data/annotations/fetch-batch`, { pageIds: null })
  // The markup got a new author, and that counts as a change, so clients holding revision 1 notice
  // it.
  expect(all.body.annotations[0].currentRevision).toBe(2)
  await ann('DELETE', `/api/v1/documents/${place.id}/links/Collaborator`)
  expect(await ben('GET', `/api/v1/documents/links/${token}`)).toMatchObject({ status: 404 })
})

it('invites by mail, for one person', async () => {
  const { id } = await upload(ann)
  const cara = await server.register('cara')
  await ann('POST', `/api/v1/documents/${id}/invites`, { invitee: 'ben@test.example', inviteeRole: 'reader' })
  // Takes the newest mail, since earlier ones may be there too. The token is found only in its
  // text, as the invited person would find it.
  const [mail] = await server.db.selectFrom('mails').selectAll().orderBy('id', 'desc').execute()
  const [, token] = /invites\/([\w-]+)\/accept/.exec(mail?.text ?? '') ?? []
  const accept = (person: Caller) => person('POST', `/api/v1/documents/consumeinvitation/${token}`)
  expect(await server.guest('GET', `/api/v1/documents/invitationdetails/${token}`)).toMatchObject({
    body: { result: { title: 'Plan', creator: 'ann Test', role: 'Reader' } },
  })
  expect(await accept(ben)).toMatchObject({ body: { documentId: id } })
  // Accepting again does no harm to the one who accepted, but the invitation is used up for
  // anybody else.
  expect([(await accept(ben)).status, (await accept(cara)).status]).toEqual([200, 404])
})

it('ends file addresses with the access', async () => {
  const { id } = await upload(ann)
  await ben('GET', `/api/v1/documents/links/${await share(ann, id, 'Reader')}`)
  const { uri } = (await ben('GET', `/api/v1/documents/${id}/uri`)).body
  expect((await fetch(uri)).status).toBe(200)
  // One more character in the signature is enough for the address to be refused.
  expect((await fetch(uri.replace('sig=', 'sig=a'))).status).toBe(403)
  const { users } = (await ann('GET', `/api/v1/documents/${id}`)).body.document
  const { id: benId } = users.find((person: { role: string }) => person.role === 'Reader')
  await ann('DELETE', `/api/v1/documents/${id}/users/${benId}`)
  // The address itself is unchanged and worked a moment ago. So a valid signature isn't enough:
  // access is looked at on each download.
  expect((await fetch(uri)).status).toBe(403)
})

it('keeps what belongs to an account', async () => {
  await ann('POST', '/api/v1/users/me/settings', { settings: { theme: 'dark' } })
  await ann('POST', '/api/v1/users/me/settings', { settings: { zoom: 2 } })
  const again = await server.signInAgain('ann')
  // The second request sent only zoom, and theme is still there: settings are merged, not
  // replaced.
  expect((await again('GET', '/api/v1/users/me/settings')).body.settings).toEqual({ theme: 'dark', zoom: 2 })
  const [first] = (await again('GET', '/api/v1/users/me/toolbars')).body.toolbars
  await again('PUT', `/api/v1/users/me/toolbars/${first.id}/tools`, [{ Id: '1' }])
  // Changed in the new session and read in the old one, so toolbars belong to the account and not
  // to a session.
  expect((await ann('GET', `/api/v1/users/me/toolbars/${first.id}`)).body.toolbars[0].tools).toEqual([{ Id: '1' }])
})

it('says that the disk is full, which is no fault of what was sent', async () => {
  const steps = [
    `create function no_room() returns trigger language plpgsql as 'begin raise disk_full; end'`,
    'create trigger no_room before insert on markups execute function no_room()',
  ]
  const place = await upload(ann)
  // The trigger makes each insert into markups fail with the database's own error for a full disk.
  // It affects the whole database, so it has to be gone before another test adds a markup.
  for (const step of steps) await sql.raw(step).execute(server.db)
  const add = () => post(ann, place, 'AddAnnot', { annotationId: newId() })
  expect(await add()).toBe(507)
  // With cascade, the trigger goes along with the function it calls. The next markup must succeed
  // without a restart.
  await sql`drop function no_room cascade`.execute(server.db)
  expect(await add()).toMatchObject({ isSuccess: true })
})

it('refuses an upload once all of it has come, for many clients don’t listen before', async () => {
  const [half, headers] = [Buffer.alloc(2 ** 20), { 'Content-Length': 2 ** 21 }]
  const sending = request(`${server.url}/api/v1/resources/a`, { method: 'POST', headers })
  // Listens before anything is sent, so that an early answer couldn't be missed.
  const answer = once(sending, 'response')
  const answered = vi.fn()
  void answer.then(answered)
  // Sends 1 of the 2 MiB announced, so the server has to expect more.
  sending.write(half)
  // Meanwhile it could have been.
  for (let i = 0; i < 5; i++) await server.guest('GET', '/api/v1/documents')
  expect(answered).not.toHaveBeenCalled()
  sending.end(half)
  expect((await answer)[0].statusCode).toBe(401)
})
