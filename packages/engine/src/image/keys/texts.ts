/**
 * Korean messages for failed provider calls and for credits; `why` names causes for 401, 403 and
 * 429 and shows the bare number for other statuses.
 */
export const FAILURE_COPY = {
  why: (status: number): string => {
    if (status === 401 || status === 403) return '키가 맞지 않거나 권한이 없어요'
    return status === 429 ? '요청이 많거나 한도에 닿았어요' : `HTTP ${status}`
  },
}

export const CREDIT_COPY = {
  signedOut: 'pelmoria 크레딧을 쓰려면 PC에서 pelmoria에 로그인해 주세요',
  unavailable: '이 PC에서는 pelmoria 크레딧을 쓸 수 없어요',
  unreachable: 'pelmoria 크레딧 서버에 닿지 못했어요',
  notProxied: 'pelmoria 크레딧으로 보낼 수 없는 요청이에요',
  badSource: '알 수 없는 키 방식이에요',
}
