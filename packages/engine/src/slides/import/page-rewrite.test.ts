/*
 * Checks the rewriting of picture addresses, first in plain CSS and then in whole pages. Each
 * expected text is complete, so the tests also show that quotes, spacing and escapes outside a
 * changed address survive.
 */
import { expect, test } from 'vitest'
import { rewriteCssUrls } from './css-urls'
import { rewrite } from './page-rewrite'

/**
 * Flattens the path it receives, so the expected name shows how an address was resolved:
 * `img/bg.png` in a sheet from `themes` arrives as `themes/img/bg.png` and becomes
 * `assets/themes_img_bg.png`.
 */
const mapper = (src: string) => (src.includes('gone') ? null : `assets/${src.replaceAll('/', '_')}`)

test.each([
  ['URL( img/bg.png?v=2#a )', 'url(assets/themes_img_bg.png?v=2#a)'],
  [`url('../%EB%A1%9C%EA%B3%A0.svg'),url(" ./a.png")`, `url('assets/로고.svg'),url("assets/themes_a.png")`],
  ['var(--a,calc(1)) url(a.png)', 'var(--a,calc(1)) url(assets/themes_a.png)'],
  [`url(//x/*) "\\"" /* ' */ url(a.png)`, `url(//x/*) "\\"" /* ' */ url(assets/themes_a.png)`],
])('the picture in %s is moved', (css, expected) => {
  expect(rewriteCssUrls(css, 'themes', mapper)).toBe(expected)
})

test.each([
  'url(data:image/png;a.png) url(https://x/a.png) url(//x/a.png) url(/a.png) url(#a.png)',
  'url(../../a.png) url(%2e%2e/%2e%2e/a.png) url(a%5Cb.png) url(%zz.png) url(a.woff) url(gone.png)',
  'var(--bg, image-set(url(a.png))) my-url(a.png)',
  `"url(a.png)" /* url(a.png) */ 'open url(a.png)`,
])('%s stays', (css) => {
  // These stay because they are external or absolute, leave the canvas, are no usable picture, or
  // are not a plain `url(...)` in the CSS.
  expect(rewriteCssUrls(css, 'themes', mapper)).toBe(css)
})

test.each([
  ['<STYLE>a{b:url(a.png)}</STYLE>url(a.png)', '<STYLE>a{b:url(assets/a.png)}</STYLE>url(a.png)'],
  ['<body style="a:url(&quot;a.png&quot;)">', '<body style="a:url(&quot;assets/a.png&quot;)">'],
  [`<p id=">" STYLE='a:url(&#39;a.png&#39;)'>`, `<p id=">" STYLE='a:url(&#39;assets/a.png&#39;)'>`],
  ['<p style="a:&#34;b&#34;" data-style="url(a.png)">', '<p style="a:&#34;b&#34;" data-style="url(a.png)">'],
  [`<img alt="$&" src='a.png'><video src="a.png">`, `<img alt="$&" src='assets/a.png'><video src="a.png">`],
  [`<link id=a href='themes/own.css'>`, `<link id=a href='theme.css'>`],
  [
    '<link href="themes/other.css"><link href="themes/other.css"><link href="themes/gone.css">',
    '<style data-pelmoria-theme="other">$& url(assets/themes_a.png)</style><link href="themes/gone.css">',
  ],
  ['<link href="../design-system/tokens.css">', '<link href="../../design-system/tokens.css">'],
])('the page %s is rewritten for its deck', (page, expected) => {
  // The `$&` in the theme must come out unchanged. Passed as a replacement string to `replace`, it
  // would be expanded to the matched text.
  expect(rewrite(page, 'own', (name) => (name === 'other' ? '$& url(a.png)' : null), mapper)).toBe(expected)
})
