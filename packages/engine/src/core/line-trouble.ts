/** What the person reads when the network has answered in the place of a service, with a page that says so. */
export const LINE_BLOCKED =
  '이 네트워크가 연결을 막고 있어요 · 회사라면 전산 담당자에게 이 연결을 허용해 달라고 해 주세요'

const UNTRUSTED =
  '보안 연결의 인증서를 믿을 수 없어요 · 회사라면 전산 담당자에게 루트 인증서 파일을 받아, 환경 변수 NODE_EXTRA_CA_CERTS와 SSL_CERT_FILE에 그 경로를 넣고 앱을 다시 켜 주세요'
const PROXY_LOGIN =
  '프록시가 이름과 비밀번호를 물어요 · 환경 변수 HTTPS_PROXY를 http://이름:비밀번호@주소:포트로 고치고 앱을 다시 켜 주세요'
const OFFLINE = '인터넷에 연결하지 못했어요 · 네트워크, VPN, 프록시를 확인한 뒤 다시 해 주세요'

/** Words of Node.js, curl, uv, PowerShell and the agents. */
const COMPANY: [RegExp, string][] = [
  [/self.signed|issuer|verify the first certificate|certificate verif|root of trust/i, UNTRUSTED],
  [/\(407\)|(response|error:) 407|407 proxy|proxy auth|refused the tunnel/i, PROXY_LOGIN],
  [/['`]<'|<!doctype html|<html/i, LINE_BLOCKED],
]
const LOST =
  /^curl: \((5|6|7|28|35|52|56)\)|dns error|error sending request|could not be resolved|unable to connect/im

/** What a company's network is to blame for, by the words of a failure. */
export const companyTroubleIn = (said: string): string | undefined =>
  COMPANY.find(([words]) => words.test(said))?.[1]

/** What the person reads for a program's own words about the network; nothing for other words. */
export const lineTroubleIn = (said: string): string | undefined =>
  companyTroubleIn(said) ?? (LOST.test(said) ? OFFLINE : undefined)

const wordsOf = (error: unknown): string => {
  const { code = '', message = '', cause } = (error ?? {}) as NodeJS.ErrnoException & { cause?: unknown }
  return cause ? `${code} ${message} ${wordsOf(cause)}` : `${code} ${message}`
}

/** The platform's web client tells so that it got no connection, or that it broke. */
export const isLineDown = (error: unknown): boolean =>
  error instanceof TypeError && error.cause !== undefined && /^(fetch failed|terminated)$/.test(error.message)

/** As `lineTrouble`, for a caller with words of its own for a line that is merely down. */
export const companyTrouble = (error: unknown): string | undefined => {
  // A web page where data was expected.
  if (error instanceof SyntaxError)
    return /^Unexpected token '<'/.test(error.message) ? LINE_BLOCKED : undefined
  return isLineDown(error) ? companyTroubleIn(wordsOf(error)) : undefined
}

/** What the person reads when a request failed on its way, which the platform tells in English alone. */
export const lineTrouble = (error: unknown): string | undefined =>
  companyTrouble(error) ?? (isLineDown(error) ? OFFLINE : undefined)

/** Whether a network has answered with a page for people where a service was asked for data. */
export const isBlockPage = ({ ok, status, headers }: Response): boolean =>
  (ok || status === 403) && /^text\/html\b/i.test(headers.get('content-type') ?? '')
