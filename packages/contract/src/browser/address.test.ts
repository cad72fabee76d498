/*
 * Pins down three decisions by table: what typed text turns into, which browser tools the AI is
 * refused around a Google Meet page, and which addresses count as a call.
 */
import { expect, test } from 'vitest'
import { toBrowserUrl } from './address'
import { browserMeetRefused, isMeetCall, MEET_ORIGIN } from './meeting-pages'

const search = (words: string) => `https://www.google.com/search?q=${words}`

// The site check looks for a dot in `slice(1, -2)` of the name: "1.5" leaves "" and ".com" leaves
// "c", so both become searches.
test.each([
  [' naver.me ', 'https://naver.me'],
  ['shop.example/a b', 'https://shop.example/a b'],
  ['192.168.0.5:3000', 'https://192.168.0.5:3000'],
  ['HTTPS://Example.com', 'HTTPS://Example.com'],
  ['LOCALHOST:3000/app', 'http://LOCALHOST:3000/app'],
  ['[::1]', 'http://[::1]'],
  ['localhost.evil.com', 'https://localhost.evil.com'],
  ['1.5', search('1.5')],
  ['.com', search('.com')],
  ['a b.com', search('a%20b.com')],
  ['a&\ud83d', search('a%26%EF%BF%BD')],
  ['  JavaScript:alert(1)', null],
  ['file:///etc/passwd', null],
  ['about:blank', null],
  ['  ', null],
])('%j opens %j', (typed, address) => {
  expect(toBrowserUrl(typed)).toBe(address)
})

// With a meeting in front, the AI may look or switch tabs, but neither close the tab nor navigate
// it elsewhere. Capitals or a trailing dot in the host make no difference.
test.each([
  ['browser_navigate', { url: 'MEET.google.com./abc' }, null, true],
  ['browser_navigate', { url: 'meet.google.com.evil.com' }, null, false],
  ['browser_click', null, 'https://shop.example', false],
  ['browser_snapshot', {}, MEET_ORIGIN, false],
  ['browser_tab', { action: 'select' }, MEET_ORIGIN, false],
  ['browser_tab', { action: 'close' }, MEET_ORIGIN, true],
  ['browser_navigate', { url: 'shop.example' }, MEET_ORIGIN, true],
  ['browser_fill_secret', {}, MEET_ORIGIN, true],
])('%s %j on %s: refused is %s', (tool, input, front, refused) => {
  expect(browserMeetRefused(`mcp__pelmoria-browser__${tool}`, input, front)).toBe(refused)
  // The same tool name under another server's prefix is not refused, whatever the input or front
  // tab.
  expect(browserMeetRefused(`mcp__other__${tool}`, input, front)).toBe(false)
})

test.each([
  [`${MEET_ORIGIN}/abc-defg-hij/?x=1`, true],
  [`${MEET_ORIGIN}/landing`, false],
  ['http://meet.google.com/abc-defg-hij', false],
])('%s is a call: %s', (address, call) => {
  expect(isMeetCall(address)).toBe(call)
})
