import { expect, test, vi } from 'vitest'
import { find, mount } from '@/ui/kit/mount'
import { CustomTemplateView, PagePreview } from './page-preview'

const sizeOf = (selector: string) => {
  const { offsetWidth, offsetHeight } = find(selector)
  return [offsetWidth, offsetHeight]
}

test.each([
  ['612x792', 100, [77, 100]],
  ['842x595', 100, [100, 71]],
  ['50x40', 100, [50, 40]],
])('a template of %s points fits into %i pixels', async (pageSize, size, expected) => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  mount(
    <CustomTemplateView
      template={{ id: pageSize, pageSize, thumbnailBlob: 'https://files.test/a' }}
      width={size}
      height={size}
    />,
  )
  expect(sizeOf('.bg-white')).toEqual(expected)
  await expect.poll(() => document.querySelector('[data-icon-name=imageError]')).not.toBeNull()
})

test('a blank page is white, and has its lines', () => {
  mount(<PagePreview grid="Notebook" width={100} height={141} />)
  expect(getComputedStyle(find('.bg-white')).backgroundColor).toBe('rgb(255, 255, 255)')
  expect(find('.bg-white').querySelectorAll('path').length).toBeGreaterThan(0)
})
