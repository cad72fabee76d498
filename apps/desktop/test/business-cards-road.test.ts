// The business-card book as a person has it: the started application, a real keychain and the real Claude program.
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { OCR_KEY, SAMPLE_CARD, startCardOcr } from '@pelmoria/stand-ins/card-ocr'
import { expect, onTestFinished } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { takePhoto } from './support/business-cards-page'
import { KEYCHAIN_NEEDS, sessionBus } from './support/secret-service'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...KEYCHAIN_NEEDS)

const start = async () => {
  const bus = await sessionBus()
  await bus.startKeychain()
  const ocr = await startCardOcr({ card: { ...SAMPLE_CARD, name: '박서춘' }, language: 'ko' })
  onTestFinished(() => ocr.close())
  const script = { 'business card': ['{"name": "Jane Doe", "tel": "+1 555 0100"}'] }
  return openWithAgent(tempFolder(), script, { env: { ...bus.env, ...ocr.env } })
}

test('a person stores the OCR key, scans cards with both readers, corrects, finds and removes one', async () => {
  const { page, button } = await start()
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const shows = (text: string) => page.getByText(text).waitFor()

  await button(/사용 중/).click()
  await button('앱 화면 열기').click()
  await page.getByRole('listitem', { name: '명함첩' }).getByRole('button', { name: '설치' }).click()
  await shows('CLOVA 키가 없어요')
  await field('Invoke URL').fill('https://example.com/document/name-card')
  await field('Secret Key').fill(OCR_KEY.secret)
  await button('저장').click()
  await shows('모양이어야 해요')
  await field('Invoke URL').fill(OCR_KEY.invokeUrl)
  await button('저장').click()
  await shows('CLOVA 키가 들어 있어요')
  expect(await field('Secret Key').inputValue()).toBe('')

  await button(/^타모/).click()
  await page.getByRole('tab', { name: '명함' }).click()
  await shows('아직 명함이 없어요')
  await takePhoto(page)
  await shows('CLOVA가 읽었어요')
  expect(await field('이름').inputValue()).toBe('박서춘')
  await field('이름').fill('박서준')
  await button('저장').click()
  await button(/^박서준/).waitFor()

  await takePhoto(page)
  await button('Claude로 다시 읽기').click()
  await shows('Claude가 읽었어요')
  await button('저장').click()
  await button(/^Jane Doe/).waitFor()

  await field('이름·회사·메일·전화로 찾기').fill('0101234')
  await button(/^Jane Doe/).waitFor({ state: 'detached' })
  await button(/^박서준/).click()
  await page.getByRole('img', { name: '명함 사진' }).waitFor()
  await button('지우기').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '지우기' }).click()
  await shows('맞는 명함이 없어요')
})
