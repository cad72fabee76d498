/*
 * Tests how a server's answer becomes a view: which page is chosen, which origins it may reach,
 * and how large it may be.
 */
import { expect, test } from 'vitest'
import { APPS_HOST_COPY } from './texts'
import { viewOf } from './view-of'

const uri = 'ui://shop/basket'

// The cases cover an exact address that beats an earlier page, contents nested under `result` with
// an image to skip, and base64 bytes whose MIME type has capitals and a parameter.
test.each<[string, object, string]>([
  ['the asked address', { contents: [{ text: 'other' }, { uri, text: 'this' }] }, 'this'],
  [
    'the first page',
    { result: { contents: [{ mimeType: 'image/png', text: 'no' }, { text: 'page' }] } },
    'page',
  ],
  ['bytes', { contents: [{ uri, mimeType: 'TEXT/HTML;profile=x', blob: btoa('page') }] }, 'page'],
])('the view is %s', (_which, answer, html) => {
  expect(viewOf(answer, uri)).toMatchObject({ uri, html, prefersBorder: true })
})

test('a view reaches only plain origins', () => {
  const many = Array.from({ length: 31 }, (_, n) => `https://n${n}.example`)
  // The first two become the same origin once lowercased and stripped of the slash, so one
  // remains.
  const connectDomains = [
    ...['https://Shop.example/', 'https://shop.example', 'wss://*.shop.example:8080'],
    ...['http://shop.example', 'https://shop.example/path', 'https://-shop.example', "'self'", '*', 7],
  ]
  // A bare string is not a list and yields no origins.
  const csp = { connectDomains, resourceDomains: many, frameDomains: 'https://shop.example' }
  const page = { uri, text: 'page' }
  expect(
    viewOf({ contents: [{ ...page, _meta: { ui: { csp, prefersBorder: false } } }] }, uri),
  ).toMatchObject({
    csp: {
      connectDomains: ['https://shop.example', 'wss://*.shop.example:8080'],
      resourceDomains: many.slice(0, 30),
      frameDomains: [],
      baseUriDomains: [],
    },
    prefersBorder: false,
  })
})

test('a view of 2 MiB opens, and no larger one', () => {
  const view = (text: string) => viewOf({ contents: [{ text }] }, uri)
  // '가' takes 3 bytes in UTF-8: 699,050 × 3 + 2 = 2,097,152 bytes, exactly 2 MiB.
  const largest = `${'가'.repeat(699_050)}ab`
  expect(view(largest).html).toBe(largest)
  expect(() => view(`${largest}c`)).toThrow(APPS_HOST_COPY.tooBig)
  expect(() => viewOf({ contents: [{ mimeType: 'text/plain', text: 'x' }] }, uri)).toThrow(
    APPS_HOST_COPY.noView,
  )
})
