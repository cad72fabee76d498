// Decks that the real headless browser exports. Poppler and LibreOffice read the results.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildDeckHtml, type FrameTransition, readDeckPages, type SlideFormat } from '@pelmoria/contract'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import JSZip from 'jszip'
import { expect, onTestFinished, test } from 'vitest'
import { drawSlides } from '../src/main/slides-export/draw-slides'
import { exportDeck } from '../src/main/slides-export/export-deck'
import { exportPlatform } from './support/export-platform'
import {
  difference,
  JUDGE_NEEDS,
  pdfPictures,
  pdfTexts,
  printWithOffice,
  smallPictures,
} from './support/office-judges'
import { launchBrowser } from './support/page-browser'

const offlinePage = async (viewport: { width: number; height: number }) => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport, offline: true })
  page.setDefaultTimeout(90_000)
  return page
}

const slide = (body: string, transition: FrameTransition | null = null) => ({
  html: `<!doctype html><body style="margin:0">${body}`,
  width: 640,
  height: 360,
  transition,
})

const draw = async (bodies: string[], loadMs?: number, format: 'pptx' | 'pdf' = 'pptx') => {
  const slides = bodies.map((body) => slide(body))
  const drawn = []
  for await (const one of drawSlides(exportPlatform(), slides, format, loadMs)) drawn.push(one)
  return drawn
}

const withoutSpaces = (text = '') => text.replace(/\s/g, '')

testWith(...JUDGE_NEEDS)('a deck of 20 slides in all four formats', { timeout: 600_000 }, async () => {
  const folder = tempFolder()
  const at = (name: string) => path.join(folder, name)
  const { deck, slides: written } = writeSampleDeck(at('assistant'), { slides: 20 })
  const client = openEngine(folder)
  const names = written.map(({ name }) => name)
  const slides = await readDeckPages({ client, sessionKey: 'zun:pc', deck, names })

  const files = { pdf: 'deck.pdf', pptx: 'words.pptx', 'pptx-image': 'pictures.pptx', html: 'deck.html' }
  const write = (format: SlideFormat) =>
    exportDeck(exportPlatform(), { slides, format, title: deck, file: at(files[format]) })

  const words: string[][] = []
  /** Opens the exported HTML file, and then takes a picture of each slide to compare with. */
  const checkPlayerAndPhotograph = async () => {
    await write('html')
    const page = await offlinePage({ width: 1920, height: 1080 })
    await page.goto(`${pathToFileURL(at(files.html))}#4`)
    const fourth = page.frameLocator('iframe[title="4"]')
    await fourth.getByText(String(written[3]?.heading)).waitFor()
    expect(await fourth.locator('img').evaluate((img) => Reflect.get(img, 'naturalWidth'))).toBe(760)

    await page.goto('about:blank')
    for (const { name, html } of slides) {
      await page.setContent(`${html}<style>aside[data-notes] { display: none }</style>`)
      words.push((await page.innerText('body')).trim().split(/\s+/))
      await page.screenshot({ path: at(`${name}.jpg`), quality: 95, animations: 'disabled' })
    }
    await page.close()
    return smallPictures(at('*.jpg'))
  }
  const allButPdf = async () => {
    await Promise.all([write('pptx'), write('pptx-image')])
    return Promise.all([printWithOffice(folder, files.pptx, files['pptx-image']), checkPlayerAndPhotograph()])
  }
  // In parallel, since printing Korean text takes the browser about as long as everything else.
  const [, [, own]] = await Promise.all([write('pdf'), allButPdf()])

  for (const pdf of ['deck.pdf', 'pictures.pdf']) {
    const pictures = await pdfPictures(at(pdf))
    expect(pictures, pdf).toHaveLength(written.length)
    const differences = own.map((picture, index) => difference(picture, pictures[index]))
    expect(Math.max(...differences), pdf).toBeLessThan(0.003)
  }

  const [printed, boxed] = await Promise.all([pdfTexts(at('deck.pdf')), pdfTexts(at('words.pdf'))])
  const zips = await Promise.all(
    [files.pptx, files['pptx-image']].map((name) => JSZip.loadAsync(readFileSync(at(name)))),
  )
  const player = readFileSync(at(files.html), 'utf8')
  for (const [index, { heading, notes }] of written.entries()) {
    for (const text of [printed[index], boxed[index]].map(withoutSpaces)) {
      expect(
        words[index]?.filter((word) => !text.includes(word)),
        heading,
      ).toEqual([])
    }
    for (const shown of [printed[index], boxed[index], player])
      expect(withoutSpaces(shown).includes(withoutSpaces(notes))).toBe(false)
    for (const zip of zips) {
      expect(await zip.file(`ppt/notesSlides/notesSlide${index + 1}.xml`)?.async('string')).toContain(notes)
    }
  }
})

test('words become text boxes, or stay whole in the picture', async () => {
  const staysInPicture = [
    '<div style="position:relative"><p>깔린 글</p><div style="position:absolute;inset:0;background:red"></div></div>',
    '<p>아이콘 <svg width="9" height="9"></svg></p>',
    '<p>무지개 <b style="background:linear-gradient(red,blue);background-clip:text;color:transparent">글자</b></p>',
    '<pre>코드</pre><button>단추</button>',
    '<div style="rotate:90deg"><p>돌린 글</p></div><p style="transform:skewX(9deg)">기운 글</p>',
    '<p style="writing-mode:vertical-rl">세로 글</p><p>10<sup>6</sup></p>',
    '<p><b style="padding:0 9px;background:tan">새로</b> 나온 글</p>',
    '<p style="width:50px;text-indent:9px">첫 줄만 들여쓴 글이에요</p>',
    '<div style="columns:2;width:90px"><p>앞 단에서 뒤 단으로 이어지는 글</p></div>',
    '<p style="width:90px">두 줄 <b style="font-size:40px">가운데</b> 하나</p>',
    `<p>${'<b>가</b>'.repeat(61)}</p><p>${'긴'.repeat(2001)}</p>`,
  ].join('')
  const becomesText = `
    <div style="opacity:.5"><p style="color:rgba(0,0,255,.5);font:italic 18px/27px 'Noto Sans',serif;text-align:center">
      한 줄<br>두 줄 </p></div>
    <p style="text-transform:uppercase;display:flex;gap:9px"> <span>quarterly</span> <u>report</u> <s>정가 <b>12,000</b></s> </p>
    <p style="font-size:10px;line-height:1.5">버터 <b style="font-size:40px">18%</b></p>
    <h1 style="line-height:.9">꽉 찬<br>제목</h1>
    <aside data-notes>메모<aside>속</aside></aside>`
  const small = (body: string) => `<div style="font-size:9px;line-height:1">${body}</div>`
  const [whole, words, blank] = await draw([small(staysInPicture), becomesText, ''])

  expect(whole?.blocks).toEqual([])
  expect(whole?.bytes).not.toEqual(blank?.bytes)
  expect(words?.notes).toBe('메모속')
  expect(words?.blocks.map(({ runs }) => runs.map(({ text }) => text))).toEqual([
    ['한 줄', '', '두 줄'],
    ['QUARTERLY'],
    ['REPORT'],
    ['정가 ', '12,000'],
    ['버터 ', '18%'],
    ['꽉 찬', '', '제목'],
  ])
  const struck = { underline: false, strike: true }
  expect(words?.blocks[3]?.runs).toMatchObject([struck, struck])
  expect(words?.blocks[4]?.lineHeight).toBeCloseTo(60, -0.5)
  expect(words?.blocks[0]).toMatchObject({
    align: 'center',
    lineHeight: 27,
    y: expect.closeTo(18, -0.3),
    h: 54,
  })
  expect(words?.blocks[0]?.runs[0]).toMatchObject({
    size: 18,
    italic: true,
    color: '0000FF',
    font: 'Noto Sans',
    alpha: expect.closeTo(0.25),
  })
  expect(words?.bytes).toEqual(blank?.bytes)
})

testWith(...JUDGE_NEEDS)('what comes into view late is drawn, and what sticks out is cut', async () => {
  const body = `
    <style>body { background: tan } p { animation: late 1s 2s both } @keyframes late { from { opacity: 0 } }</style>
    <p style="background:teal">늦은 글</p>
    <h1>0</h1><script>
      const start = performance.now()
      const grow = () => {
        const share = Math.min(1, (performance.now() - start) / 1500)
        document.querySelector('h1').textContent = Math.round(99 * share)
        if (share < 1) requestAnimationFrame(grow)
      }
      grow()
    </script>
    <p style="width:90px;overflow:hidden;white-space:nowrap;text-overflow:ellipsis">상자보다 훨씬 긴 글</p>
    <div style="position:absolute;left:600px;width:200px;height:90px;background:red"></div>
    <svg style="display:block;background:blue" width="300" height="200"></svg>`
  const [[picture], [printed]] = await Promise.all([draw([body]), draw([body], undefined, 'pdf')])
  expect(picture?.blocks.map(({ runs }) => runs[0]?.text)).toEqual(['늦은 글', '99'])

  const file = path.join(tempFolder(), 'slide')
  writeFileSync(`${file}.png`, picture?.bytes ?? '')
  writeFileSync(`${file}.pdf`, printed?.bytes ?? '')
  const [[own], [page]] = await Promise.all([smallPictures(`${file}*.png`), pdfPictures(`${file}.pdf`)])
  expect(difference(own as Buffer, page)).toBeLessThan(0.01)
})

test('a slide that opens a dialog or leaves its page is exported as it stands', async () => {
  const scripts = [
    'alert(1); confirm(2); prompt(3); print(); open("https://example.com"); close()',
    'location.href = "https://example.com"',
    'location.href = "about:blank"',
    'onload = () => { location.reload(); history.back() }',
  ]
  const drawn = await draw(scripts.map((script) => `<p>앞</p><script>${script}</script><p>뒤</p>`))
  expect(drawn.map(({ blocks }) => blocks.map(({ runs }) => runs[0]?.text))).toEqual(
    scripts.map(() => ['앞', '뒤']),
  )
})

test('a slide whose script loops ends the export with its number', async () => {
  await expect(draw(['<script>for (;;);</script>', '둘'], 1500)).rejects.toThrow(
    '1번째 슬라이드를 그리지 못했어요 · 너무 오래 걸려요',
  )
})

test('the player steps through builds and slides by key and click, from a file', async () => {
  const file = path.join(tempFolder(), 'deck.html')
  const slides = [
    slide('<p data-step="1">하나</p><p data-step="2" title="&quot;&amp;">둘</p><p data-step="abc">늘</p>'),
    slide('<p data-step="80">끝</p>', 'slide'),
  ]
  writeFileSync(file, buildDeckHtml(slides, '덱'))
  const page = await offlinePage({ width: 1000, height: 600 })
  const expectSteps = async (n: number, texts: string[]) => {
    const shown = page.frameLocator(`iframe[title="${n}"]`).locator('[data-step]:not([data-pmx-hidden])')
    await expect.poll(() => shown.allTextContents()).toEqual(texts)
    expect(await page.locator('#count').textContent()).toBe(`${n} / 2`)
    await expect.poll(() => page.url()).toMatch(new RegExp(`#${n}$`))
  }
  // The player knows a slide's steps only after the slide has reported them. Record these reports.
  await page.addInitScript(
    `addEventListener('message', ({ data }) => { if (data.pmxDeckSteps) globalThis['steps' + data.pmxDeckSteps] = true })`,
  )
  await page.goto(`${pathToFileURL(file)}#9`)
  await page.waitForFunction(`globalThis.steps2 && globalThis.steps50`)
  await expectSteps(1, ['늘'])
  await page.keyboard.press('Space')
  await expectSteps(1, ['하나', '늘'])
  for (const _ of [1, 2]) await page.mouse.click(250, 300)
  await expectSteps(2, [])
  expect(await page.evaluate(`getComputedStyle(document.querySelector('iframe')).transitionProperty`)).toBe(
    'transform, visibility',
  )
  await page.mouse.click(100, 300)
  await expectSteps(1, ['하나', '둘', '늘'])
  await page.keyboard.press('End')
  await expectSteps(2, ['끝'])
  expect(await page.frameLocator('iframe[title="1"]').getByText('둘').getAttribute('title')).toBe('"&')
})
