import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { post, share, upload } from '../testing/documents'
import { type Caller, startTestServer } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
let ben: Caller
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  ben = await server.register('ben')
})
afterAll(() => server.stop())

const statuses = (answers: readonly { status: number }[]) => [...new Set(answers.map(({ status }) => status))].sort()

it('deletes documents that the same people share for good, all at once, and while they change', async () => {
  const work = await Promise.all(
    [ann, ben].flatMap((owner, turn) =>
      Array.from({ length: 12 }, async () => {
        const place = await upload(owner)
        const other = turn === 0 ? ben : ann
        await other('GET', `/api/v1/documents/links/${await share(owner, place.id, 'Admin')}`)
        return { owner, other, ...place }
      }),
    ),
  )
  const answers = await Promise.all(
    work.flatMap(({ owner, other, id, page }) => {
      const layer = { id: newId(), label: 'Walls', type: 'Public' }
      const bookmark = { id: newId(), title: 'Roof', targetPage: page, index: 1 }
      return [
        other('GET', `/api/v1/documents/${id}`),
        other('HEAD', `/api/v1/documents/${id}`),
        other('POST', `/api/v1/documents/${id}/tags`, { AddTags: ['Roof'], RemoveTags: [] }),
        other('POST', `/api/v1/documents/${id}/layers`, layer),
        other('POST', `/api/v1/documents/${id}/data/bookmarks`, [{ bookmarkAction: 'Add', bookmark }]),
        other('POST', `/api/v1/documents/${id}/invites`, { invitee: `${newId()}@x.example`, inviteeRole: 'Reader' }),
        owner('DELETE', `/api/v1/documents/${id}`).then(() => owner('DELETE', `/api/v1/documents/${id}/permanent`)),
      ]
    }),
  )
  expect(statuses(answers).filter((status) => status >= 500)).toEqual([])
  expect((await ann('GET', '/api/v1/documents')).body.documents).toEqual([])
  expect((await ann('GET', '/api/v1/documents/deleted')).body.documents).toEqual([])
})

it('takes over a guest’s work while its strokes change, and answers the same call again', async () => {
  for (let turn = 0; turn < 5; turn++) {
    const place = await upload(ann)
    const token = await share(ann, place.id, 'Collaborator', true)
    const { body: guest } = await server.guest('POST', `/api/v1/documents/links/${token}/anonymous`, { clientId: 'x' })
    const { body } = await server.guest('POST', '/identity/api/v1/token/anonymous', guest)
    const visitor = server.callerWith(body.accessToken)
    const claim = () => ben('POST', '/api/v1/users/me/claim-anonymous', guest)
    const strokes = Array.from({ length: 20 }, () => post(visitor, place, 'AddAnnot', { annotationId: newId() }))
    const [first, results] = [await claim(), await Promise.all(strokes)]
    expect(first.status).toBe(204)
    expect(results.filter((result) => result === 500)).toEqual([])
    expect((await claim()).status).toBe(204)
    expect((await ann('POST', '/api/v1/users/me/claim-anonymous', guest)).status).toBe(404)
    const { annotations } = (await ben('GET', `/api/v1/documents/${place.id}/data/${place.page}/annotations`)).body
    expect(annotations).toHaveLength(results.filter(({ isSuccess }) => isSuccess).length)
  }
})

it('gives the markups of a page with the hash of just these, while others draw', async () => {
  const place = await upload(ann)
  const address = `/api/v1/documents/${place.id}/data/${place.page}/annotations`
  let isDrawing = true
  const look = async () => {
    const looks = []
    while (isDrawing) looks.push(await ann('GET', address))
    return looks
  }
  const looking = Promise.all([look(), look(), look(), look()])
  for (let stroke = 0; stroke < 60; stroke++) await post(ann, place, 'AddAnnot', { annotationId: newId() })
  isDrawing = false
  for (const { body } of (await looking).flat()) {
    const seen = body.annotations.map(({ id, revision }: { id: string; revision: number }) => `${id}:${revision}`)
    expect(body.hash).toBe(createHash('md5').update(seen.join()).digest('hex'))
  }
})
