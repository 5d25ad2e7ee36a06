import { expect, test } from 'vitest'
import { toolInputFile } from '../tool-files'
import { StoredInputs } from './stored-inputs'

const file = (name: string, type: string) => toolInputFile(new File([name], name, { type }))
const namesOf = ({ files }: Awaited<ReturnType<StoredInputs['restore']>>) => files.map((each) => each.file.name)
const PDF = 'application/pdf'

test('files are there again in their order, whichever tool has seen them in between', async () => {
  const first = new StoredInputs()
  await first.restore(PDF)
  const files = Array.from({ length: 12 }, (_, index) => file(`${index}.pdf`, PDF))
  await first.save(files)
  await first.save(files.slice(1))

  // A tool that doesn't want them leaves them there, and its own come behind.
  const second = new StoredInputs()
  expect(namesOf(await second.restore(undefined))).toEqual([])
  await second.save([file('new.pdf', PDF), file('plan.dwg', '')])

  const third = new StoredInputs()
  const restored = await third.restore(PDF)
  expect(namesOf(restored)).toEqual([...files.slice(1).map((each) => each.file.name), 'new.pdf'])
  expect(restored.unusable).toEqual(['plan.dwg'])
  expect(await restored.files[0]?.file.text()).toBe('1.pdf')
})
