/**
 * Holds the texts for secret requests: how to ask, why a fill or an answer is refused, and how the
 * request ended.
 */
export const REQUEST_COPY = {
  bad: 'name(보관함 이름: 영어 소문자·숫자·-), kind "token", fields(환경 변수 이름, 대문자, 1–8개)를 주세요. note(왜 필요한지, 200자까지)는 고를 수 있어요. 로그인(아이디·비밀번호)은 요청하지 않아요 — 사람이 앱 브라우저에서 로그인하면 저장을 묻고, 가입이면 browser_fill_new_password를 써요',
  over: '이 카드는 이미 끝났어요',
  noCard:
    'No waiting secret_request card in this conversation has that field: call secret_request first (it shows the card), then fill it.',
  badValue: 'That element holds no value to fill (empty, or too long).',
  notSaved: (name: string) => `${name} was not saved (the person did not put the values in at the PC).`,
  // Names the secret and its fields but takes no values, so none can appear in the text.
  saved: (name: string, fields: readonly string[]) =>
    `saved: ${name} (${fields.join(', ')}) — use it with secret_run by that name. You never see the value.`,
}
