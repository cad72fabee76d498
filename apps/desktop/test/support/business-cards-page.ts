import { readFileSync } from 'node:fs'
import { type BusinessCard, type CardScan, EMPTY_CARD_FIELDS } from '@pelmoria/contract'
import { SAMPLE_CARD, SAMPLE_CARD_PHOTO } from '@pelmoria/stand-ins/card-ocr'
import type { Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'

const fields = { ...EMPTY_CARD_FIELDS, ...SAMPLE_CARD }

export const SCAN: CardScan = { scanId: 'scan', fields, reader: 'clova', language: 'ko' }

export const businessCard = (more?: Partial<BusinessCard>): BusinessCard => ({
  ...fields,
  id: 'card',
  reader: 'clova',
  hasImage: true,
  createdAt: 0,
  updatedAt: 0,
  ...more,
})

export const CARD_ANSWERS: Answers = {
  'apps.list': () => ({
    apps: [{ id: 'cards', name: '명함첩', description: '', needs: [], installed: true }],
  }),
  'cards.list': () => ({ cards: [businessCard()] }),
  'cards.image': () => ({
    image: { mediaType: 'image/png', data: readFileSync(SAMPLE_CARD_PHOTO, 'base64') },
  }),
  'cards.scan': () => SCAN,
  'cards.ocrStatus': () => ({ clova: true, claude: true }),
}

export const openBusinessCards = async (app: ApplicationPage, answers?: Answers) => {
  const page = await app.openConversation({ ...CARD_ANSWERS, ...answers })
  await page.getByRole('tab', { name: '명함' }).click()
  return page
}

export const takePhoto = (page: Page, file: Parameters<Page['setInputFiles']>[1] = SAMPLE_CARD_PHOTO) =>
  page.getByLabel('명함 사진').setInputFiles(file)
