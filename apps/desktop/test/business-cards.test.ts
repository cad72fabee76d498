// The screens of the business-card book, with an engine that the test plays.
import { type CardScan, EMPTY_CARD_FIELDS } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { businessCard, CARD_ANSWERS, openBusinessCards, SCAN, takePhoto } from './support/business-cards-page'
import { openOtherPc, PHONE } from './support/other-pc-page'

const app = new ApplicationPage()
const field = (name: string) => app.page.getByRole('textbox', { name, exact: true })
const shows = (text: string) => app.page.getByText(text).waitFor()

test('a late reading waits for the open card, and typed fields outlast a failed second reading, a failed save and their tab', async () => {
  let answerScan = (_: CardScan) => {}
  const page = await openBusinessCards(app, {
    'cards.scan': () =>
      new Promise((resolve) => {
        answerScan = resolve
      }),
    'cards.save': () => Promise.reject(new Error('디스크가 가득 찼어요')),
  })
  const untilScans = (count: number) => vi.waitUntil(() => app.called('cards.scan').length === count, 15_000)
  await takePhoto(page, { name: 'a.bmp', mimeType: 'image/bmp', buffer: Buffer.from('BM') })
  await shows('사진 파일(PNG·JPEG·GIF·WebP)만')
  await takePhoto(page)
  await untilScans(1)
  await app.button(/^박서준/).click()
  await field('메모').fill('쓰는 중')
  for (let presses = 0; presses < 2; presses++) await page.getByRole('tab', { name: '명함' }).click()
  await page.getByText('명함을 읽는 중…').waitFor({ state: 'attached' })
  answerScan(SCAN)
  await page.getByText('명함 찍기', { exact: true }).waitFor({ state: 'attached' })
  expect(await field('메모').inputValue()).toBe('쓰는 중')
  await app.button('목록으로').click()
  await shows('CLOVA가 읽었어요')

  await app.button('Claude로 다시 읽기').click()
  await untilScans(2)
  await field('이름').fill('고친 이름')
  answerScan({
    scanId: 'again',
    fields: EMPTY_CARD_FIELDS,
    reader: 'none',
    language: null,
    note: '읽지 못했어요',
  })
  await shows('읽지 못했어요')
  await app.button('저장').click()
  await shows('디스크가 가득 찼어요')
  expect(app.called('cards.save')).toEqual([
    { scanId: 'again', fields: { ...SCAN.fields, name: '고친 이름' } },
  ])
  for (let presses = 0; presses < 2; presses++) await page.getByRole('tab', { name: '명함' }).click()
  expect(await field('이름').inputValue()).toBe('고친 이름')

  await page.reload() // as after an update
  await app.button('가게').click()
  await app.button(/^메뉴( |$)/).click()
  await page.getByRole('tab', { name: '명함' }).click()
  expect(await field('이름').inputValue()).toBe('고친 이름')
})

test('a typed card whose tab is left while it saves becomes one card', async () => {
  let finishSaving = () => {}
  const page = await openBusinessCards(app, {
    'cards.save': () =>
      new Promise((resolve) => {
        finishSaving = () => resolve({ card: businessCard() })
      }),
  })
  await app.button('직접 쓰기').click()
  await page.keyboard.type('달빛')
  await app.button('저장').click()
  for (let presses = 0; presses < 2; presses++) await page.getByRole('tab', { name: '명함' }).click()
  await app.button('저장하는 중…').waitFor()
  finishSaving()
  await app.button('직접 쓰기').waitFor()
  expect(app.called('cards.save')).toEqual([{ fields: { ...EMPTY_CARD_FIELDS, name: '달빛' } }])
})

test('a changed card that is left for the list can be had back for a moment', async () => {
  await openBusinessCards(app)
  await app.button(/^박서준/).click()
  await field('메모').fill('단골')
  await app.button('목록으로').click()
  await shows('고친 내용은 저장하지 않았어요')
  await app.button('되돌리기').click()
  expect(await field('메모').inputValue()).toBe('단골')
})

test('a card takes no more letters while it is saved, and a failure is told of where it has been left', async () => {
  let failSaving = () => {}
  const page = await openBusinessCards(app, {
    'cards.save': () =>
      new Promise((_, reject) => {
        failSaving = () => reject(new Error('연결이 끊겼어요'))
      }),
  })
  await app.button(/^박서준/).click()
  await field('메모').fill('단골')
  await app.button('저장').click()
  await field('메모').press('!')
  expect(await field('메모').inputValue()).toBe('단골')
  await app.button('목록으로').click()
  failSaving()
  const unsaved = page.getByRole('alert').filter({ hasText: "'박서준'에 저장하지 못한 내용이 있어요" })
  app.answers['cards.save'] = () => ({ card: businessCard() })
  await app.messageBox().fill('단')
  await unsaved.getByRole('button', { name: '다시 저장' }).click()
  await unsaved.waitFor({ state: 'detached' })
  await page.keyboard.type('골')
  expect(await app.messageBox().inputValue()).toBe('단골')
  expect(app.called('cards.save')).toEqual(Array(2).fill({ id: 'card', fields: { memo: '단골' } }))
})

test("on another PC's narrow screen the book is a sheet, whose long list grows as it is scrolled", async () => {
  const cards = Array.from({ length: 100 }, (_, n) => businessCard({ id: `${n}`, name: `사람 ${n}번` }))
  const page = await openOtherPc(app, {
    ...CARD_ANSWERS,
    'cards.list': () => ({ cards }),
    'cards.save': () => ({ card: businessCard() }),
  })
  await app.button('가게').click()
  await app.button(/^메뉴( |$)/).click()
  await page.setViewportSize(PHONE)
  await app.button('명함').click()
  await app.button(/^사람 39번/).focus()
  await app.button(/^사람 79번/).press('Enter')
  await field('메모').fill('단골')
  await app.button('저장').press('Enter')
  await page.locator('button:focus', { hasText: '사람 79번' }).waitFor()

  await app.button('직접 쓰기').click()
  await field('회사').fill('달빛')
  await app.button('저장').click()
  await app.button('직접 쓰기').waitFor()
  expect(app.called('cards.save')).toEqual([
    { id: '79', fields: { memo: '단골' }, pcId: 'office' },
    { fields: { ...EMPTY_CARD_FIELDS, company: '달빛' }, pcId: 'office' },
  ])
  await app.button('명함첩 닫기').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('the OCR key is removed on the apps screen, with whatever was typed', async () => {
  await app.open({ ...CARD_ANSWERS, 'cards.clearClova': () => ({ clova: false, claude: true }) })
  await app.button('앱').click()
  await field('Invoke URL').fill('https://')
  await app.button('지우기').click()
  await app.page.getByRole('dialog').getByRole('button', { name: '지우기' }).click()
  await shows('CLOVA 키를 지웠어요')
  await shows('CLOVA 키가 없어요')
  expect(await field('Invoke URL').inputValue()).toBe('')
  expect(await app.button('지우기').count()).toBe(0)
})
