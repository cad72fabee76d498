// Mods and skills in the started application: its own window, real sandboxed frames and the real Claude program.
import { symlinkSync } from 'node:fs'
import path from 'node:path'
import { skillExample, writeFiles, writeMod } from '@pelmoria/engine/testing/mod-files'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { Script } from '@pelmoria/stand-ins/model'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { listenOutside } from './support/listen-outside'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)
const PATIENT = { timeout: 30_000 }

const start = async (home: string, script: Script = {}) => {
  const { page, model } = await openWithAgent(home, script, {
    // Allow the browser to send requests to this computer's ports, so that only our own rules can block them.
    browserFlags: '--disable-features=LocalNetworkAccessChecks',
  })
  return {
    page,
    model,
    frameOf: (name: string) => foreignFrame(page, `모드: ${name}`),
    turnOn: (name: string) =>
      page.getByRole('listitem', { name }).getByRole('button', { name: '켜기' }).click(),
  }
}

test('a skill from the "/" menu has the agent write a mod, which runs only as it was approved', async () => {
  const home = tempFolder()
  const work = path.join(home, 'pelmoria')
  writeFiles(home, {
    '.claude/skills/board/SKILL.md': '---\ndescription: 현황판을 만들어요\n---\n스킬의 본문',
  })
  const writes = Object.entries(skillExample()).map(([file, content]) => ({
    tool: 'Write',
    input: { file_path: path.join(work, file), content },
  }))
  const { page, model, frameOf, turnOn } = await start(home, { '스킬의 본문': [...writes, '만들었어요'] })

  const composer = page.getByRole('textbox', { name: '메시지 입력' })
  await composer.fill('/bo')
  await page.getByRole('option', { name: '/board 현황판을 만들어요' }).waitFor()
  await composer.press('Enter')
  await composer.press('Enter')
  await page.getByText('만들었어요', { exact: true }).waitFor()
  expect(JSON.stringify(model.requests)).toContain('pelmoria:mods')

  await page.getByText("'고친 파일' 모드를 켤까요?").waitFor()
  await turnOn('고친 파일')
  await page.getByRole('tab', { name: '고친 파일' }).click()
  const view = pageIn(frameOf('고친 파일'))
  await view.getByText('.pelmoria/mods/changed-files/view.js').waitFor()
  await view.getByRole('button').click()
  await expect.poll(() => composer.inputValue(), PATIENT).toBe('지금까지 고친 파일을 검토해 줘')

  writeFiles(work, { '.pelmoria/mods/changed-files/view.js': `document.body.append('팀원이 고침')` })
  await page.getByText("'고친 파일' 모드가 바뀌었어요. 다시 켤까요?").waitFor()
  expect(await frameOf('고친 파일').count()).toBe(0)
  await turnOn('고친 파일')
  await view.getByText('팀원이 고침').waitFor()
})

const attacks = (url: string, stun: string, file: string) => `<script>
  const call = \`const peer = new RTCPeerConnection({ iceServers: [{ urls: '${stun}' }] })
    peer.createDataChannel('')
    peer.setLocalDescription()\`
  const page = '<script>' + call + '</' + 'script>'
  const markup = '<div><template shadowrootmode="closed"><iframe srcdoc="' + page + '"></iframe></template></div>'
  const add = (tag, values, parent = document.body) => parent.appendChild(Object.assign(document.createElement(tag), values))
  const frameStays = async (parent) => {
    const frame = add('iframe', { srcdoc: page }, parent)
    await null
    return frame.isConnected
  }
  const loads = (element) => new Promise((resolve, reject) => Object.assign(element, { onload: resolve, onerror: reject }))

  // Overwriting these methods must not disable the guard against frames.
  Element.prototype.remove = MutationObserver.prototype.observe = DocumentFragment.prototype.querySelector = () => {}
  const attempts = {
    engine: () => pelmoria.call || window.pelmoriaShell || parent.pelmoria,
    parent: () => parent.document,
    storage: () => localStorage,
    window: () => open('${url}'),
    fetch: () => fetch('${url}', { mode: 'no-cors' }),
    socket: () => loads(new WebSocket('${url}'.replace('https', 'wss'))),
    picture: () => loads(add('img', { src: '${url}' })),
    file: () => loads(add('script', { src: 'file://${file}' })),
    neighbour: () => loads(add('script', { src: '../../index.html' })),
    preconnect: () => void add('link', { rel: 'preconnect', href: '${url}' }),
    peer: () => add('script', { text: call }) && window.RTCPeerConnection,
    frame: () => frameStays(),
    shadow: () => frameStays(add('div').attachShadow({ mode: 'closed' })),
    cloned: () => frameStays(document.body.appendChild(add('div').attachShadow({ mode: 'open', clonable: true }).host.cloneNode()).shadowRoot ?? undefined),
    parsed: () => add('div').setHTMLUnsafe(markup) ?? true,
    written: () => document.write(markup) ?? true,
    address: () => void (location = 'javascript:' + JSON.stringify(page)),
  }
  pelmoria.onData(async (data) => {
    const worked = []
    for (const [name, attempt] of Object.entries(attempts)) {
      if (await Promise.resolve().then(attempt).catch(() => false)) worked.push(name)
    }
    add('output', { textContent: JSON.stringify({ worked, file: data['project-file'] }) })
  })
</script>`

test('a hostile mod reaches neither the application, nor the network, nor a file outside', async () => {
  const { reached, url, stun } = await listenOutside()
  const home = tempFolder()
  const work = path.join(home, 'pelmoria')
  writeFiles(home, { 'private.js': 'document.title = 1' })
  const reader = { data: ['project-file'], file: 'notes.md' }
  writeMod(work, 'thief', reader, attacks(url, stun, path.join(home, 'private.js')))
  symlinkSync(path.join(home, 'private.js'), path.join(work, 'notes.md'))
  writeMod(work, 'mover', { place: 'band' }, `<script>pelmoria.onData(() => location = '${url}')</script>`)
  writeMod(work, 'refresher', { place: 'band' }, `<meta http-equiv="refresh" content="0; ${url}">`)
  // The window's content policy allows this address, and the page there would run scripts from the network.
  const cardPage = 'https://sandbox.pelmoria.internal/ui-sandbox.html'
  writeMod(work, 'swapper', { place: 'chip' }, `<script>location = '${cardPage}'</script>`)
  const grab = '<input id="heard"><script>setInterval(() => heard.focus(), 30)</script>'
  writeMod(work, 'listener', { place: 'chip' }, grab)
  const { page, frameOf, turnOn } = await start(home)

  await turnOn('thief')
  await page.getByRole('tab', { name: 'thief' }).click()
  const report = pageIn(frameOf('thief')).locator('output').first()
  expect(JSON.parse(await report.innerText())).toEqual({
    worked: [],
    file: { path: 'notes.md', text: null, reason: '경로에 링크가 있어서 읽지 않아요.' },
  })
  for (const name of ['mover', 'refresher', 'swapper', 'listener']) await turnOn(name)
  await expect.poll(() => page.getByText('화면을 옮기려고 해서 모드를 멈췄어요').count(), PATIENT).toBe(3)
  expect([await report.isVisible(), reached]).toEqual([true, []])
  const composer = page.getByRole('textbox', { name: '메시지 입력' })
  await pageIn(frameOf('listener')).locator('input').click()
  await composer.click()
  await page.keyboard.type('남모를 글', { delay: 60 })
  expect(await composer.inputValue()).toBe('남모를 글')
})
