// Three screens of a bakery's ordering app and a whiteboard, as an agent might write them. They load no other files.

const STYLE = `* { box-sizing: border-box; margin: 0 }
body { display: flex; flex-direction: column; gap: 20px; height: 844px; padding: 56px 24px 32px; background: #fffaf3; color: #2b1d14; font: 15px/1.5 "Noto Sans KR", "Noto Sans CJK KR", sans-serif; word-break: keep-all }
h1 { font-size: 30px; line-height: 1.25; letter-spacing: -0.03em }
h2 { font-size: 18px }
small { display: block; color: #7a6455; font-size: 13px }
.row { display: flex; align-items: center; justify-content: space-between; gap: 14px }
.grow { flex: 1 }
.card { padding: 14px 16px; border-radius: 20px; background: #fff; box-shadow: 0 2px 12px #2b1d140f }
.hero { position: relative; overflow: hidden; padding: 22px; border-radius: 28px; background: #ffd9d6 }
.tag { display: inline-block; padding: 4px 12px; border-radius: 99px; background: #b8322f; color: #fff; font-size: 12px; font-weight: 600 }
.chip { flex: 1; padding: 12px 0; border: 1px solid #eadccb; border-radius: 14px; background: #fff; text-align: center }
.chip.on { background: #2b1d14; color: #fff; font-weight: 600 }
.button { margin-top: auto; padding: 16px; border-radius: 18px; background: #b8322f; color: #fff; font-size: 16px; font-weight: 600; text-align: center }`

/**
 * Draws a bun as inline SVG, so that the screens need no picture files. The height is 0.75 of the
 * width, like the 120 by 90 view box: a size of 64 gives 64 by 48. Later shapes cover earlier
 * ones, so the upper crust comes last but for its highlight and hides the top edge of the filling.
 * `style` goes into a double-quoted attribute and must not contain double quotes.
 */
const bun = (size: number, crust: string, filling: string, style = '') =>
  `<svg width="${size}" height="${size * 0.75}" viewBox="0 0 120 90" style="${style}"><ellipse cx="60" cy="80" rx="48" ry="6" fill="#2b1d14" opacity=".12"/><path d="M12 60h96c0 13-10 19-24 19H36c-14 0-24-6-24-19z" fill="${crust}"/><rect x="9" y="50" width="102" height="15" rx="7.5" fill="#fffdf8"/><g fill="${filling}"><circle cx="34" cy="57" r="7"/><circle cx="60" cy="58" r="7"/><circle cx="86" cy="57" r="7"/></g><path d="M10 52C10 26 32 12 60 12s50 14 50 40z" fill="${crust}"/><path d="M32 32c5-6 12-9 20-10" fill="none" stroke="#fff" stroke-width="4" stroke-linecap="round" opacity=".55"/></svg>`

/**
 * Fixes the colours so that the same product looks alike on all three screens.
 */
const strawberry = (size: number, style?: string) => bun(size, '#e3a257', '#e0474c', style)

/**
 * Inserts its arguments as HTML without escaping. The middle column has the class `grow`, which
 * pushes the price to the right edge.
 */
const item = (picture: string, name: string, detail: string, price: string) =>
  `<div class="card row">${picture}<div class="grow"><b>${name}</b><small>${detail}</small></div><b>${price}</b></div>`

/**
 * Wraps a body in a complete page with the styles inlined. The frame's 390 by 844 belongs to the
 * body height of 844px in `STYLE`; `border-box` keeps the padding inside that height. Change both
 * together. The body is a flex column, in which the button's automatic top margin moves it to the
 * bottom. The group name is the same for every screen.
 */
const screen = (body: string) => `<!doctype html>
<html lang="ko">
<head>
<meta charset="utf-8">
<meta name="pelmoria-frame" content="width=390,height=844,group=빵 예약">
<style>
${STYLE}
</style>
</head>
<body>
${body}
</body>
</html>
`

/**
 * File names and their HTML; the numbers keep the files in the order of the ordering steps. The
 * screens tell one story, so their values must agree: two buns at 4,500원 make the 9,000원 on the
 * button and on the last screen, and the selected 13:30 is the time confirmed there. On the first
 * screen, the bun's absolute position refers to the `hero` section, which is positioned and clips
 * what sticks out.
 */
export const BAKERY_SCREENS = {
  '01-home.html': screen(`<header><small>골목 빵집 · 망원점</small><h1>갓 구운 빵을 예약하세요</h1></header>
<section class="hero" style="height: 196px"><span class="tag">봄 한정</span><h2 style="margin-top: 12px; font-size: 22px">딸기 크림빵</h2><p>하루 40개만 구워요</p>${strawberry(170, 'position: absolute; right: 6px; bottom: 6px')}</section>
<h2>오늘 나온 빵</h2>
${item(bun(64, '#b9743a', '#f4d06f'), '소금 버터빵', '11:00에 나와요', '3,200원')}
${item(bun(64, '#8fa35c', '#6b3a2e'), '쑥 단팥빵', '6개 남았어요', '3,500원')}
${item(bun(64, '#6b4430', '#d9b38c'), '초코 크림빵', '14:00에 나와요', '3,800원')}
<div class="button">예약 시작하기</div>`),
  '02-order.html':
    screen(`<section class="hero" style="padding: 40px; text-align: center">${strawberry(240)}</section>
<header><div class="row"><h1>딸기 크림빵</h1><h2>4,500원</h2></div><p style="margin-top: 8px; color: #7a6455">아침에 딴 딸기와 우유 크림을 부드러운 빵에 가득 채웠어요.</p></header>
<h2>찾으러 올 시간</h2>
<div class="row" style="gap: 8px"><span class="chip">11:00</span><span class="chip on">13:30</span><span class="chip">16:00</span></div>
<div class="card row"><b>수량</b><b style="word-spacing: 18px">− 2 +</b></div>
<div class="button">9,000원 예약하기</div>`),
  '03-done.html':
    screen(`<svg width="88" height="88" viewBox="0 0 88 88" style="margin: 48px auto 0"><circle cx="44" cy="44" r="44" fill="#dff0c8"/><path d="m27 45 12 12 23-25" fill="none" stroke="#3f6b1d" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"/></svg>
<header style="text-align: center"><h1>예약했어요</h1><p style="margin-top: 8px; color: #7a6455">오늘 13:30에 맞춰 구워 둘게요.</p></header>
<section class="card" style="padding: 28px; text-align: center"><small>예약 번호</small><p style="color: #b8322f; font-size: 56px; font-weight: 700">A-27</p><small>계산대에서 이 번호를 말해 주세요</small></section>
${item(strawberry(64), '딸기 크림빵', '2개', '9,000원')}
<div class="button" style="background: #2b1d14">가게 가는 길 보기</div>`),
}

/**
 * Notes refer to groups by id, so a renamed group id must change in its notes too. The data covers
 * the variants of a note: `n5` and `n6` have no group, `n1` has a group but no owner or date, and
 * `n2` is done. Its limit of 40 buns a day repeats the one on the first screen.
 */
export const BAKERY_BOARD = {
  title: '봄 행사 아이디어',
  groups: [
    { id: 'g1', title: '메뉴' },
    { id: 'g2', title: '알리기' },
  ],
  notes: [
    { id: 'n1', text: '딸기 크림빵은 하루 40개만', color: 'pink', group: 'g1' },
    {
      id: 'n2',
      text: '쑥 단팥빵 시식회',
      color: 'green',
      group: 'g1',
      owner: '가은',
      due: '2027-03-20',
      done: true,
    },
    {
      id: 'n3',
      text: '골목 입구에 포스터 붙이기',
      color: 'yellow',
      group: 'g2',
      owner: '민지',
      due: '2027-03-25',
    },
    {
      id: 'n4',
      text: '단골에게 예약 링크 보내기',
      color: 'purple',
      group: 'g2',
      owner: '준호',
      due: '2027-03-28',
    },
    { id: 'n5', text: '딸기 값이 오르면 가격은?', color: 'red' },
    { id: 'n6', text: '비가 오면 야외 판매대는 다음 주로', color: 'gray' },
  ],
}
