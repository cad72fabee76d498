import type { DemoPart } from '../demo-part'
import { demoGoogle } from './google'

/** Mails that arrive once the autopilot is on, and how the model classifies and answers each. */
const NEW_MAIL = [
  {
    from: '이수진 <sujin@dalbit.example>',
    subject: '금요일 식빵 20개 가능할까요',
    text: '안녕하세요, 카페 달빛의 이수진입니다.\n\n이번 주 금요일 아침에 식빵 20개를 받을 수 있을까요? 되는 시각을 알려 주세요.',
    reading: {
      category: '답장 필요',
      summary: '카페 달빛에서 금요일 아침에 식빵 20개를 받을 수 있는지, 몇 시에 되는지 물어요.',
      needsReply: true,
      draft: {
        body: '이수진 님, 안녕하세요.\n\n금요일 아침 8시까지 식빵 20개를 준비해 두겠습니다.\n\n홍길동 드림',
      },
    },
  },
  {
    from: '상가 관리실 <office@sangga.example>',
    subject: '수요일 새벽 단수 안내',
    text: '물탱크 청소로 수요일 새벽 2시부터 4시까지 물이 나오지 않습니다.',
    reading: {
      category: '일정',
      summary: '수요일 새벽 2시부터 4시까지 물이 나오지 않아요.',
      needsReply: false,
    },
  },
]

/** The mail autopilot with the bakery's mailbox. It polls every three seconds here, instead of every two minutes. */
export const mailAutopilot: DemoPart = {
  start: async () => ({ PELMORIA_MAIL_POLL_MS: '3000' }),
  startPrograms() {
    const google = demoGoogle()
    // The autopilot reads only mails that arrive after it was switched on. Its first poll shows that it is on.
    const timer = setInterval(() => {
      if (google.traffic.received('/history').length === 0) return
      clearInterval(timer)
      for (const { from, subject, text } of NEW_MAIL) google.mailbox().addMail({ from, subject, text })
    }, 500)
    return async () => clearInterval(timer)
  },
  scenes: [
    {
      sentence: '새 메일을 먼저 읽고 답장을 준비해 줘',
      shows: 'how to switch on the mail autopilot, which then drafts a reply',
      steps: [
        '설정 → 구글 계정에서 "가게"의 "새 메일 먼저 읽기"를 켜 주세요. 곧 새 메일이 오고, 타모의 대화에 답장 초안이 카드로 올라와요.',
      ],
      prompts: Object.fromEntries(
        NEW_MAIL.map(({ subject, reading }) => [`Subject: ${subject}`, [JSON.stringify(reading)]]),
      ),
      expected: '답장 초안이 카드로 올라와요.',
    },
  ],
}
