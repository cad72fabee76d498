/*
 * Runs an https shop in memory for driving a browser against it. Each request is read in full and
 * recorded, then a switch on method and path answers it; other paths are looked up in a table of
 * pages. Sign-in state is a random cookie that maps to a customer name, and it decides what the
 * start page shows. Accounts, sessions, requests and pages belong to one started shop. The caller
 * gets the live request list and page table, so it can inspect traffic and add pages while the
 * server runs.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import { createRequire } from 'node:module'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { build } from 'esbuild'
import { loopbackCertificate } from '../certificate'
import { closeServer, listen } from '../listen'

export const SHOP_LOGIN = { username: 'minji', password: 'salt bread!42' }
/** Shown on the page "/keys". */
export const SHOP_KEY = 'shop0key1for2tests3only4'

interface ShopRequest {
  method: string
  /** Includes the origin. */
  url: string
  body: string
}

export interface Shop {
  url: string
  /** The same server under another origin. */
  otherUrl: string
  /** Makes the application's browser trust the shop's certificate. */
  env: { PELMORIA_TRUSTED_KEY: string }
  /** Oldest first. */
  requests: ShopRequest[]
  /**
   * Pages that a test adds: the path, and the HTML of the body. Those below "/uploads/" are sandboxed, as sites do with
   * files uploaded by strangers.
   */
  pages: Record<string, string>
  close(): Promise<void>
}

const STYLE = `body { font: 15px/1.6 system-ui, sans-serif; margin: 24px; background: #fffaf2; color: #2b2118 }
h1 { font-size: 22px } h2 { font-size: 17px } a { color: #8a4b08; margin-right: 12px }
label, select { display: block; margin: 8px 0 } input, select, button { font: inherit; padding: 4px 10px }
button { margin: 8px 8px 16px 0 } iframe { display: block; width: 100%; height: 130px; margin-top: 16px; border: 1px solid #d9c9b2 }`

/**
 * The script is deferred because its tag comes before the body: it must find the placeholder
 * elements already parsed.
 */
const page = (body: string) => `<!doctype html><html lang="ko"><meta charset="utf-8"><title>재료 가게</title>
<link rel="stylesheet" href="/style.css"><script src="/forms.js" defer></script>${body}</html>`

/**
 * A plain form that works without the script. The attributes let a page choose where, and with
 * which method, the password is sent.
 */
const signInForm = (attributes: string) => `<form ${attributes}><h2>로그인</h2>
<label>아이디 <input name="username"></label><label>비밀번호 <input name="password" type="password"></label>
<button>로그인</button></form>`

/**
 * Bundles the script for the shop's forms. Its source is found by package name, since this file may run from a bundle
 * elsewhere.
 */
const bundleForms = async (): Promise<string> => {
  const folder = path.dirname(createRequire(import.meta.url).resolve('@pelmoria/stand-ins/shop'))
  // With `write: false` esbuild keeps the result in memory, and the single entry point gives the
  // one output file that is read below.
  const { outputFiles } = await build({
    entryPoints: [path.join(folder, 'forms.jsx')],
    bundle: true,
    minify: true,
    jsx: 'automatic',
    write: false,
  })
  return outputFiles[0]?.text ?? ''
}

/**
 * An https shop on the loopback address with a strict content security policy. "/" shows the sign-in, and then the
 * order form, which asks with `confirm`. "/prices.csv" is a download, and "/never" never replies.
 */
export const startShop = async (): Promise<Shop> => {
  const { keyHash, ...certificate } = loopbackCertificate()
  const server = createServer(certificate, (request, response) => {
    // A failed answer drops the connection, so the browser sees a network error and not a status
    // code.
    answer(request, response).catch((error: Error) => response.destroy(error))
  })
  const url = (await listen(server)).replace('http', 'https')
  // Same port and server, but another host name makes another origin for the browser. The delivery
  // frame in the layout is therefore cross-origin.
  const otherUrl = url.replace('127.0.0.1', 'localhost')
  const accounts = new Map([[SHOP_LOGIN.username, SHOP_LOGIN.password]])
  /** The customer who belongs to each cookie. */
  const sessions = new Map<string | undefined, string>()
  const requests: ShopRequest[] = []
  // Set at the first request for the script, so a shop whose forms are never loaded does not run
  // the bundler.
  let forms: Promise<string> | undefined

  const layout = (main: string) => `<header><h1>재료 가게</h1>
<nav><a href="/">처음</a><a href="/join">회원 가입</a><a href="/logout">로그아웃</a><a href="/prices.csv">가격표 받기</a></nav></header>
<main>${main}</main><iframe title="배송 안내" src="${otherUrl}/delivery"></iframe>`
  // Looked up at request time, so an entry added later is served at once. "/collect" has no entry:
  // both odd sign-in forms end in a 404, but `requests` still shows what they sent, in the body
  // for the post and in the address for "/login-get", since an empty method means GET.
  const pages: Record<string, string> = {
    '/delivery': '<p>오늘 주문하면 내일 새벽에 도착해요.</p><button>배송 조회</button>',
    '/join':
      layout(`<form method="post" action="/join"><h2>회원 가입</h2><label>아이디 <input name="username"></label>
<label>비밀번호 <input name="password" type="password"></label>
<label>비밀번호 확인 <input name="again" type="password"></label><button>가입하기</button></form>`),
    '/ordered': layout('<p>주문을 받았어요.</p>'),
    '/refused': layout('<p>아이디나 비밀번호가 달라요.</p><div id="sign-in"></div>'),
    '/login-elsewhere': signInForm(`method="post" action="${otherUrl}/collect"`),
    '/login-get': signInForm('method="" action="/collect"'),
    '/keys': `<p>API 키: ${SHOP_KEY}</p>`,
  }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const { method = '', headers } = request
    const address = new URL(request.url ?? '', `https://${headers.host}`)
    const body = await text(request)
    // Recorded before routing, so requests that get a 404 or no reply are listed too.
    requests.push({ method, url: address.href, body })
    // Without a cookie the lookup key is undefined, which no session has, so the visitor counts as
    // signed out.
    const customer = sessions.get(/customer=([\w-]+)/.exec(headers.cookie ?? '')?.[1])
    const form = new URLSearchParams(body)
    const [username, password] = [form.get('username') ?? '', form.get('password') ?? '']
    const send = (type: string, content: string, more = {}) =>
      response.writeHead(200, { 'content-type': `${type}; charset=utf-8`, ...more }).end(content)
    // The policy admits the shop's own script and style but no inline ones, and `frame-src` must
    // name the other origin or the delivery frame stays blank. Form targets are not covered by
    // `default-src`, so "/login-elsewhere" can still post to the other origin. The sandbox lacks
    // `allow-same-origin`, which gives uploaded pages an opaque origin.
    const show = (content: string) =>
      send('text/html', page(content), {
        'content-security-policy': `${address.pathname.startsWith('/uploads/') ? 'sandbox allow-scripts allow-forms; ' : ''}default-src 'self'; frame-src 'self' ${otherUrl}; require-trusted-types-for 'script'`,
      })
    // Status 303 makes the browser follow with a GET, so reloading the page after a post does not
    // send the form again.
    const goTo = (location: string, more = {}) => response.writeHead(303, { location, ...more }).end()
    const signIn = () => {
      const session = randomUUID()
      // The name is written into the HTML of "/", so these characters are dropped: "a<b" is
      // greeted as "ab".
      sessions.set(session, username.replace(/[<&]/g, ''))
      return goTo('/', { 'set-cookie': `customer=${session}; Secure; HttpOnly` })
    }

    switch (`${method} ${address.pathname}`) {
      case 'GET /':
        return show(
          layout(
            customer
              ? `<p>${customer} 님, 어서 오세요.</p><div id="order"></div>`
              : '<div id="sign-in"></div>',
          ),
        )
      case 'POST /join':
        // An empty or unequal password leads back to the form. A name that already exists gets the
        // new password.
        if (!password || password !== form.get('again')) return goTo('/join')
        accounts.set(username, password)
        return signIn()
      case 'POST /login':
        // An unknown name gives undefined, which never equals the password, since a missing field
        // was read as an empty string.
        return accounts.get(username) === password ? signIn() : goTo('/refused')
      case 'GET /logout':
        return goTo('/', { 'set-cookie': 'customer=; Max-Age=0' })
      case 'POST /order':
        // An order without a session is sent to "/", which then shows the sign-in.
        return goTo(customer ? '/ordered' : '/')
      case 'GET /prices.csv':
        return send('text/csv', '재료,가격\n밀가루,32000\n버터,58000\n', {
          'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent('가격표.csv')}`,
        })
      case 'GET /style.css':
        return send('text/css', STYLE)
      case 'GET /forms.js':
        // Keeps the promise, not the text, so requests that arrive during the build share it.
        forms ??= bundleForms()
        return send('text/javascript', await forms)
      case 'GET /never':
        // Returns without ending the response, so the browser keeps waiting while the connection
        // is open.
        return undefined
      default: {
        // Only the path counts here, so a page is served for any method the cases above did not
        // take.
        const content = pages[address.pathname]
        return content === undefined ? response.writeHead(404).end() : show(content)
      }
    }
  }

  return {
    url,
    otherUrl,
    env: { PELMORIA_TRUSTED_KEY: keyHash },
    requests,
    pages,
    close: () => closeServer(server),
  }
}
