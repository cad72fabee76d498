/*
 * Fills two mailboxes, one for the shop and one for private mail, with correspondence that looks
 * recent whenever the demo runs. Times are counted back from the moment of filling, so the order
 * of the mails stays the same on any day. The shop's box mixes routine notices, a thread, a
 * newsletter, requests and an unsent draft.
 */
import type { GoogleStandIn, Mailbox } from '../../google'

export const SHOP = 'shop@bakery.example'
export const PERSONAL = 'gildong@home.example'

const hoursAgo = (hours: number) => Date.now() - hours * 3_600_000
/**
 * Gmail marks unread mail with an extra label, so a mail with only this one counts as read. Mails
 * below that pass no labels get the mailbox's default.
 */
const READ = ['INBOX']

/**
 * The loop adds 37 mails, for days 40 down to 4. The newest is 96 hours old and so stays below the
 * other mails, which start at 52 hours. Amounts vary but repeat on each run: day 40 gives 1480 %
 * 23 = 8, so 412,000 + 8 × 8,500 = 480,000 won.
 */
const fillShop = (box: Mailbox) => {
  // Enough mails for a second page.
  for (let day = 40; day > 3; day--) {
    box.addMail({
      from: '동네페이 <no-reply@pay.example>',
      subject: `[동네페이] ${new Date(hoursAgo(day * 24)).toLocaleDateString('ko-KR', { dateStyle: 'long' })} 정산 내역`,
      text: `카드 매출 ${(412_000 + ((day * 37) % 23) * 8500).toLocaleString('ko-KR')}원이 등록하신 계좌로 입금되었습니다.\n\n본 메일은 발신 전용입니다.`,
      labels: READ,
      at: hoursAgo(day * 24),
    })
  }

  const supplier = '우리밀상회 박서준 <seojun@wheat.example>'
  // This mail must be added first, because its thread id ties the two later ones to it. The three
  // are 52, 49 and 26 hours old, so they read as question and answer in order.
  const { threadId } = box.addMail({
    from: supplier,
    subject: '다음 달 밀가루 단가 안내',
    text: '홍길동 사장님, 안녕하세요.\n우리밀상회 박서준입니다.\n\n원곡 가격이 올라 다음 달부터 강력분 단가를 포대당 1,500원 조정하게 되었습니다. 단가표를 첨부드립니다.\n\n감사합니다.',
    files: [
      {
        name: '단가표.csv',
        mimeType: 'text/csv',
        data: '품목,단위,단가\n강력분,20kg,33500\n박력분,20kg,29000\n통밀가루,10kg,27000\n',
      },
    ],
    labels: READ,
    at: hoursAgo(52),
  })
  const subject = 'Re: 다음 달 밀가루 단가 안내'
  box.addMail({
    from: SHOP,
    to: supplier,
    subject,
    text: '안내 감사합니다.\n한 번에 30포대를 주문하면 지금 단가로 받을 수 있을까요?\n\n홍길동 드림',
    threadId,
    labels: ['SENT'],
    at: hoursAgo(49),
  })
  box.addMail({
    from: supplier,
    subject,
    text: '사장님, 이번 주 금요일까지 주문해 주시면 지금 단가로 맞춰 드리겠습니다.\n배송은 화요일 오전이 괜찮으실까요?',
    threadId,
    at: hoursAgo(26),
  })

  // The only mail here with an HTML body and no plain text, including a style block that must not
  // show up as words. Its header offers a way to unsubscribe.
  box.addMail({
    from: '월간 베이킹 <letter@baking.example>',
    subject: '이번 달 소식: 겨울 반죽, 발효 온도 맞추기',
    html: '<style>p{margin:0}</style><h1>겨울 반죽</h1><p>작업장이 추워지면 물 온도부터 올려 보세요.</p><p>반죽 온도는 <b>26도</b>가 기준입니다.</p>',
    headers: { 'List-Unsubscribe': '<mailto:leave@baking.example>' },
    labels: READ,
    at: hoursAgo(20),
  })
  box.addMail({
    from: '이서연 세무사 <seoyeon@tax.example>',
    subject: '부가세 신고 자료 요청드립니다',
    text: '사장님, 안녕하세요.\n\n부가세 신고를 위해 아래 자료를 15일까지 보내 주시기 바랍니다.\n\n1. 종이 세금계산서\n2. 배달 앱 매출 내역\n3. 새로 들이신 오븐의 구입 영수증\n\n이서연 드림',
    at: hoursAgo(5),
  })
  // The sender is a no-reply address, so an answer has to go to the address in the Reply-To
  // header.
  box.addMail({
    from: '동네예약 <no-reply@booking.example>',
    subject: '[예약 문의] 정하은 님 · 생일 케이크',
    text: '토요일 오후 2시에 딸기 생크림 케이크 2호를 찾아갈 수 있을까요? 아이가 견과류 알레르기가 있어요.\n\n이 메일에 답장하시면 고객에게 전달됩니다.',
    headers: { 'Reply-To': '정하은 <haeun@mail.example>' },
    at: hoursAgo(2),
  })
  box.addMail({
    from: '김민준 <minjun.kim@hanbit.example>',
    subject: '워크숍 간식 단체 주문 문의',
    text: '안녕하세요, 한빛소프트웨어 총무팀 김민준입니다.\n\n다음 주 목요일 워크숍에 쓸 간식 40인분을 주문하려고 합니다. 가능한지와 메뉴를 알려 주시겠어요?\n세금계산서 발행도 부탁드립니다.\n\n김민준 드림',
    at: hoursAgo(0.5),
  })
  // A draft, not a received mail, so it has a recipient and no sender.
  box.writeDraft({
    to: '최지우 <jiwoo@building.example>',
    subject: '환풍기 수리 일정',
    text: '소장님, 안녕하세요. 1층 빵집입니다.\n환풍기 수리는 가게가 쉬는 월요일에 부탁드려도 될까요?',
    at: hoursAgo(8),
  })
}

const fillPersonal = (box: Mailbox) => {
  box.addMail({
    from: '한결치과 <desk@dental.example>',
    subject: '정기 검진 예약 안내',
    text: '홍길동 님, 다음 주 월요일 오전 11시에 예약되어 있습니다. 변경은 하루 전까지 알려 주세요.',
    labels: READ,
    at: hoursAgo(30),
  })
  box.addMail({
    from: '윤도현 <dohyun@mail.example>',
    subject: '이번 달 모임 날짜',
    text: '길동아, 이번 모임은 셋째 주 월요일 저녁 어때? 너 쉬는 날에 맞춰 봤어.',
    at: hoursAgo(3),
  })
}

export const fillMailboxes = (google: GoogleStandIn): void => {
  fillShop(google.mailbox(SHOP))
  fillPersonal(google.mailbox(PERSONAL))
}
