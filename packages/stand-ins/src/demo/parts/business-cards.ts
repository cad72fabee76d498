/*
 * Starts an OCR service with a fixed answer, stores two cards and a photo, and scripts a scene
 * that tells the person how to scan that photo. The card can be read in two ways: by the OCR
 * service, or by the model through the scene's `prompts`.
 */
import { copyFileSync } from 'node:fs'
import path from 'node:path'
import { OCR_KEY, SAMPLE_CARD, SAMPLE_CARD_PHOTO, startCardOcr } from '../../card-ocr'
import type { DemoPart } from '../demo-part'

/**
 * Shared by `seed`, which writes the photo, and the scene, which prints its path.
 */
const photoIn = (home: string) => path.join(home, '명함.png')

const KNOWN = [
  {
    name: '이수진',
    company: '카페 달빛',
    position: '대표',
    mobile: '010-2345-6789',
    email: 'sujin@dalbit.example',
  },
  {
    name: '이서연',
    company: '서연세무회계',
    position: '세무사',
    tel: '02-555-0177',
    email: 'seoyeon@tax.example',
  },
]

/**
 * Two stored cards and the photo of a third. The OCR service misreads the name on it, so that there is something to
 * correct.
 */
export const businessCards: DemoPart = {
  // Only the name differs from `SAMPLE_CARD`, which the model returns unchanged.
  start: async () => (await startCardOcr({ card: { ...SAMPLE_CARD, name: '박서춘' }, language: 'ko' })).env,
  async seed({ call }, { home }) {
    copyFileSync(SAMPLE_CARD_PHOTO, photoIn(home))
    await call('apps.install', { id: 'cards' })
    // Saved one after another, once the app is installed.
    for (const fields of KNOWN) await call('cards.save', { fields })
  },
  scenes: [
    {
      sentence: '오늘 받은 명함을 넣고 싶어',
      shows: 'how to scan a business card in the tab "명함", with Claude and with the OCR service',
      steps: [
        ({ home }) =>
          [
            `대화 위의 "명함" 탭을 열어 "명함 찍기"를 누르고 \`${photoIn(home)}\`를 고르세요. 데모에서는 어느 사진이나 이 명함으로 읽혀요.`,
            'CLOVA로 읽어 보려면 앱 화면의 명함첩에 이 키를 넣으세요.',
            `- Invoke URL: \`${OCR_KEY.invokeUrl}\`\n- Secret Key: \`${OCR_KEY.secret}\``,
          ].join('\n\n'),
      ],
      prompts: {
        'This is a photo of a business card.': [JSON.stringify({ ...SAMPLE_CARD, language: 'ko' })],
      },
      expected: '어느 사진이나 이 명함으로 읽혀요.',
    },
  ],
}
