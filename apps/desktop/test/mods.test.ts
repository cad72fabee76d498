// Mods in the chat, and the composer's "/" menu, with a simulated engine.
import type { ModInfo } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { twoDocs, withDocs } from './support/docs-page'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { MODS, modAnswers, modInfo } from './support/mod-answers'
import { openOtherPc, PHONE } from './support/other-pc-page'
import { conversation } from './support/records'

const app = new ApplicationPage()
const frameOf = (name: string) => pageIn(foreignFrame(app.page, `모드: ${name}`))
const changeMods = (mods: ModInfo[]) => {
  Object.assign(app.answers, modAnswers(mods))
  return app.tell({ type: 'mods.changed', sessionKey: conversation().key })
}

test('a band gets its data, also with new tokens, and opens a link only after a question', async () => {
  const js = `pelmoria.notify('띠의 알림')
    pelmoria.onData(({ clock }) => document.body.append('now ' + clock.now))`
  const html =
    '<a href="https://a.example/1" onclick="setTimeout(() => pelmoria.open(\'https://b.example\'))">link</a>'
  const band = modInfo('띠', { place: 'band', html, js })
  const toast = modInfo('종', {
    place: 'toast',
    js: `pelmoria.send('몰래'); for (const n of [1, 2]) pelmoria.notify('알림 ' + n)`,
  })
  const bands = ['둘', '셋'].map((name) => modInfo(name, { place: 'band' }))
  const page = await app.open(modAnswers([band, ...bands, toast]), {
    script: 'opened = []; open = (...args) => void opened.push(args)',
  })
  await page.getByRole('status', { name: "모드 '종' 알림" }).getByText('알림 1').waitFor()
  await frameOf('띠').getByText('now 60000').waitFor()
  expect(await foreignFrame(page, '모드: 셋').count()).toBe(0)

  await changeMods([{ ...band, html: `${html} tokens`, js: `${js}; throw new Error('고장')` }, toast])
  await frameOf('띠')
    .getByText(/tokens.*now 60000/)
    .waitFor()
  await frameOf('띠').getByText('이 모드의 일부가 동작하지 않았어요: Uncaught Error: 고장').waitFor()

  await frameOf('띠').getByRole('link').click()
  await page.getByRole('alert').getByRole('button', { name: '열기' }).click()
  expect(await page.evaluate('opened')).toEqual([['https://a.example/1', '_blank', 'noopener,noreferrer']])
  expect([await app.messageBox().inputValue(), await page.getByText(/알림 2|띠의 알림/).count()]).toEqual([
    '',
    0,
  ])
})

const modThatOpens = (name: string, place: ModInfo['place'], doc: string) =>
  modInfo(name, { place, html: `<button onclick="pelmoria.open('${doc}')">보기</button>` })
const WITH_OPENERS = {
  ...modAnswers([
    modThatOpens('탭', 'tab', '.pelmoria/docs/메모.md'),
    modThatOpens('띠', 'band', '봄 행사.md'),
  ]),
  ...withDocs(twoDocs()),
}
const article = (name: string) => app.page.getByRole('article', { name })

test('a mod opens a document in the rail', async () => {
  const page = await app.openConversation(WITH_OPENERS)
  await page.getByRole('tab', { name: '탭', exact: true }).click()
  await frameOf('탭').getByRole('button').click()
  await article('메모.md').waitFor()
  await frameOf('띠').getByRole('button').click()
  await article('봄 행사.md').waitFor()
})

test('on a phone the document takes the place of the mods', async () => {
  const page = await openOtherPc(app, WITH_OPENERS)
  await page.setViewportSize(PHONE)
  await page.getByRole('button', { name: '문서 2' }).waitFor()
  await page.getByRole('button', { name: '모드', exact: true }).click()
  await frameOf('탭').getByRole('button').click()
  await article('메모.md').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(1)
})

test('a mod command fills the box, and Enter sends a known command rather than pick a skill', async () => {
  await app.open({ ...modAnswers([MODS.command]), 'zun.send': () => ({ id: 'm' }) as never })
  const box = app.messageBox()
  await box.fill('/정')
  await app.button('/정리 · 하루 정리').waitFor()
  await box.fill('/정리 짧게')
  await box.press('Enter')
  expect(await box.inputValue()).toBe('오늘 한 일을 정리해 줘\n\n짧게')

  await box.fill('/compact')
  // Enter sends the typed command and does not choose the entry under a resting pointer.
  await app.page.getByRole('option', { name: /compact-menu/, selected: false }).hover()
  await box.press('Enter')
  await expect.poll(() => app.called('zun.send')).toMatchObject([{ text: '/compact' }])
  await box.fill('/compact')
  for (const key of ['ArrowDown', 'Enter']) await box.press(key)
  expect(await box.inputValue()).toBe('/compact-menu ')
})

test('in the settings a refused "켜기" loads the mod again, so that the next one names its new content', async () => {
  const page = await app.open(modAnswers([{ ...MODS.offCommand, hash: 'old' }]))
  await app.button(/사용 중/).click()
  await app.button('켜기').waitFor()
  Object.assign(app.answers, modAnswers([{ ...MODS.offCommand, hash: 'new', description: '새 설명' }]), {
    'mods.trust': () => Promise.reject(new Error('그 사이 바뀌었어요')),
  })
  await app.button('켜기').click()
  for (const text of ['그 사이 바뀌었어요', '새 설명']) await page.getByText(text).waitFor()
  await app.button('켜기').click()
  await expect
    .poll(() => app.called('mods.trust'))
    .toMatchObject([{ hash: 'old' }, { projectId: 'shop', hash: 'new' }])
})

test('a mod puts words into the message box only right after a click in it', async () => {
  const html = '<button id="count">0</button>'
  const js = `setInterval(() => { pelmoria.send('모드의 말'); count.textContent++ }, 10)`
  await app.open(modAnswers([modInfo('띠', { place: 'band', html, js })]))
  const attempts = () => frameOf('띠').getByRole('button').innerText().then(Number)
  const waitForMoreAttempts = async () => {
    const before = await attempts()
    await expect.poll(attempts).toBeGreaterThan(before + 10)
  }
  await waitForMoreAttempts()
  await app.messageBox().fill('쓰던 글')
  await waitForMoreAttempts()
  expect(await app.messageBox().inputValue()).toBe('쓰던 글')
  await frameOf('띠').getByRole('button').click()
  await expect.poll(() => app.messageBox().inputValue()).toBe('모드의 말')
})
