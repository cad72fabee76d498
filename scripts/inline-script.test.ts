/*
 * Checks which tag is reported as an inline script, if any.
 */
import { expect, test } from 'vitest'
import { findInlineScript } from './inline-script.mjs'

// 'on time =' is plain text outside a tag, so it is allowed; `data-src` does not count as `src`,
// so that script is reported.
test.each([
  [
    '<script type="module" crossorigin src="./a.js"></script><link href="./a.css"><p>on time = good</p>',
    undefined,
  ],
  ['<script src="./a.js"></script>\n<script type="module">go()</script>', '<script type="module">'],
  ['<SCRIPT data-src="a.js">go()</SCRIPT>', '<SCRIPT data-src="a.js">'],
  ['<body class="a"\n onload="go()">', '<body class="a"\n onload="go()">'],
  ['<a href=" javascript:go()">', '<a href=" javascript:go()">'],
])('%j', (html, fault) => {
  expect(findInlineScript(html)).toBe(fault)
})
