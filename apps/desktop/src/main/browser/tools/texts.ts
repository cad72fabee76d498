// The instructions, descriptions and most answers that the browser tools give to agents.
import type { PageQuestion } from '@pelmoria/contract'
import type { FillRefusal } from '../page-scripts'

/**
 * Given to the server as a whole and not to one tool. It describes behaviour that the tools have
 * to keep: `listTabs` puts `*` before the AI's tab, and the refs that clicking and typing take
 * come from a snapshot.
 */
export const INSTRUCTIONS =
  'The browser in the right rail of the pelmoria app, shared with your user. Your tools act on your own tab (* in browser_tabs); your user may look at or use another tab meanwhile without moving yours, so carry on — no need to ask them to keep their hands off. A window a page opens from your tab becomes your tab. Take a browser_snapshot to get element refs before clicking or typing. Acting on a new site asks your user first; where they let everything run it does not, so ask in the chat before you order, pay or post in their name. So does a download, which then lies in their downloads folder: tell them, and do not start it again meanwhile. Only they can choose a file to upload: ask them to click there.'

/**
 * The keys are the tool names. `define` takes only names found here and looks up the text by them,
 * so a new tool without an entry does not compile. An entry that no `define` uses gives no error.
 * `secret_list` and `secret_request` are not tools of this server, hence the words on what to do
 * without them.
 */
export const DESCRIPTIONS = {
  browser_navigate: 'Open a URL (or a search) in the shared browser.',
  browser_snapshot: 'The page title, URL, numbered interactive elements ([ref]) and visible text.',
  browser_screenshot: 'A PNG of what the browser shows now.',
  browser_resize:
    "Make the rail's browser wider or narrower so the page is about `width` px wide (a page that needs a desktop-width screen), instead of asking your user to drag it. Answers the size the page got.",
  browser_click: 'Click an element by its [ref] from browser_snapshot.',
  browser_type: 'Type text into an input by its [ref]; submit presses Enter (submits its form).',
  browser_key: 'Press a key in the page (Enter, Tab, Escape, ArrowDown, …).',
  browser_fill_secret:
    'Fill a sign-in field from the person\'s vault (see secret_list; without that tool, ask your user for the name it has there): the username or password of a login, or — for a login that has a totp field — its authenticator app\'s current code (field "totp", into the code input of the two-step page), into an input by its [ref], only on the site the login is kept for. You never see the value; the person approves each fill (a code: every time). submit: submit the form after. A text-message code, a phone approval or an identity check stays with the person.',
  browser_fill_vault_request:
    "Put a key shown on this page into this conversation's secret_request card (call secret_request first; without that tool your user takes the key themselves), without reading it: key = a handle browser_snapshot shows as [hidden key k1], or ref = an input whose value is the key. field: the card's value name. The card shows your user which site each value came from; they then press 보관함에 저장. Use it instead of reading a key, and never copy one with the page's copy button (the clipboard would put it in the conversation).",
  browser_fill_new_password:
    "For a sign-up or set-password form: make a strong new password, keep it in the person's vault as a login for this site and username, and fill it into the password field by its [ref] (and the confirmation field, confirmRef). You never see the password. username: the account name or email this site will know you by. name: the vault name (default from the site's host). The person approves each one. Not for a site where this username is kept already.",
  browser_tabs:
    'The tabs of this conversation’s browser, numbered from 1; * marks yours (the one the tools act on), and the one your user is looking at is labelled when it is another.',
  browser_tab:
    'Open a new blank tab (then browser_navigate), make tab N yours (and bring it to front), or close tab N. The browser tools act on your tab.',
}

/**
 * Answers about the page and the tabs. Several name the next tool to call, so the agent can go on
 * without guessing. `movedOn` is given by the wrapper before a tool runs, and `blank` by `resize`
 * when the tab has no url. `watched` is no sentence but an ending for a line of `listTabs`, which
 * is why it begins with spaces; it is added only to a tab that is not the AI's.
 */
export const PAGE_COPY = {
  blocked: 'That address is not allowed (file:, chrome:, javascript: and similar are blocked).',
  blank: 'The browser has no page yet: open one with browser_navigate first.',
  slow: 'The page did not answer within 15s (it may still be loading): try again in a moment.',
  // With an empty message the brackets hold just the kind, without a colon or quotes.
  asks: (kind: PageQuestion['kind'], message: string) =>
    `The page shows your user a dialog (${message ? `${kind}: "${message}"` : kind}) and stands still until they answer it in the browser: tell them. Do not repeat what led to it, which goes on after the answer; take a browser_snapshot then.`,
  frameGone: 'That frame is gone (the page changed): take a new browser_snapshot.',
  movedOn:
    'Nothing was done: the page has moved to another site since your user allowed this. Take a new browser_snapshot.',
  otherSite:
    "That element is in a frame from another site than the page: the AI acts only in the page's own site.",
  notTaken:
    'The field did not take that text and was left as it was: a select takes the value or label of one of its options, a date YYYY-MM-DD, a number plain digits. Buttons and lists are clicked.',
  // Without a number `changeTab` looks up index -1, finds no tab and gets `no tab (missing)`. The
  // number 0 leads to the same index but prints `no tab 0`, since `??` replaces only null and
  // undefined.
  noTab: (tab?: number) => `no tab ${tab ?? '(missing)'}: see browser_tabs`,
  watched: '  (your user is looking at this one)',
}

/**
 * `changeTab` throws this when the agent wants to close such a tab, but lets it select one.
 */
export const MEET_REFUSED =
  'This page is Google Meet: the AI does not act on it (the owner joins and uses meetings themselves).'
export const PASSWORD_REFUSED =
  'This is a password field: passwords are not typed from the conversation. Ask your user to type it into the browser themselves.'

/**
 * For a capture that gives no picture or one of zero bytes. It points to `browser_snapshot`, which
 * reads the page by script and needs no picture.
 */
export const SHOT_EMPTY =
  'The browser gave an empty picture (it is hidden or has no size now): use browser_snapshot to read the page, or try again once it is shown.'
/**
 * `keys` is for text that looks like a key, `unknown` for a page or frame whose reading failed,
 * took too long or was no string. Neither repeats the text that was found.
 */
export const SHOT_COPY = {
  keys: 'This page shows text that looks like a key (browser_snapshot gives it as [hidden key …]), so it is not pictured.',
  unknown:
    'The page (or a frame in it) did not answer whether it shows a key, so it is not pictured: try again once it has loaded.',
}

/**
 * `resize` puts `done` first and adds at most one of `widest`, `narrowest` and `stuck`, so these
 * three begin with a space. `hidden` stands alone, because without a measured size there is
 * nothing to report. If 1200 px are asked for and the page grows from 500 to 900, the answer is
 * `done` with 900 followed by `widest`.
 */
export const RESIZE_COPY = {
  hidden:
    'The browser is not on screen (the app window may be hidden, another screen is in front, or the tab in front has no page): ask your user to open it.',
  // Takes the measured size and not the width asked for. The two may differ by up to 2 px without
  // a remark: 1201 for 1200 counts as reached.
  done: ({ width, height }: { width: number; height: number }) => `The page is now ${width}×${height} px.`,
  widest:
    ' That is as wide as the rail goes (70% of the app window): ask your user to make the window wider for more.',
  narrowest: ' That is as narrow as the rail goes.',
  stuck:
    ' The rail did not move: it is already at its limit (70% of the app window at most, about 360 px at least), or the app window is minimized or hidden.',
}

/**
 * `shown` is not only for fills: snapshots, screenshots and failed scripts answer with it in place
 * of what the page holds. `code` is for `screenshot`, which has a separate test for it. `refused`
 * has one text for each reason that the fill script can give, and `satisfies` makes a missing or
 * misspelt reason a compile error.
 */
export const FILL_COPY = {
  shown:
    'A password or authenticator code the vault filled is visible on the page now (a "show password" button, or copied into the page or its address), so the page is not read or pictured. Hide it first.',
  code: 'An authenticator code the vault filled is still in its field, so the page is not pictured: submit the form (or press Enter) first.',
  key: 'The focus is on a password or code the vault filled: only Enter or Tab go there.',
  noVault:
    'The vault has no login of that name with that field here (see secret_list), or it is not open on this PC.',
  failed: 'the page did not take the fill',
  silent: 'the page did not answer',
  refused: {
    'no-element': 'no such element: take a new browser_snapshot',
    frame: 'That field is not in the page itself (a frame): the vault fills only the top page.',
    'not-https': 'The vault fills only https pages.',
    origin: "This page's site is not one this login is kept for: the vault does not fill it here.",
    field:
      'That is not a field for it: a password goes only into a password field, a username into a text or email field, an authenticator code into a text, tel or number field.',
    'form-target':
      "That field's form sends to another site than the ones this login is kept for: the vault does not fill it.",
    'form-get':
      'That form sends with GET (the password or code would go into the address): the vault does not fill it there. Ask your user to sign in.',
  } satisfies Record<FillRefusal, string>,
}

/**
 * `bad` is needed because the tool's schema makes both `key` and `ref` optional and so cannot
 * demand exactly one of them.
 */
export const REQUEST_FILL_COPY = {
  bad: 'Give field (the card\'s value name, e.g. KAKAO_ADMIN_KEY) and exactly one of key (a handle from browser_snapshot, e.g. "k1") or ref (an input showing the value).',
  // `key` is the handle that the agent sent, such as `k1`, and not the hidden value, so the answer
  // can repeat it.
  noKey: (key: string) => `No hidden key ${key} here: take a new browser_snapshot and use a handle it shows.`,
  // The card shows the user which site each value came from, and with two sites there is no single
  // one to name. `a.example` and `b.example` are listed as `a.example, b.example`.
  manySites: (sites: string[]) =>
    `That key was seen on more than one site (${sites.join(', ')}), so where it came from cannot be told: ask your user to type it on the card.`,
  noSite:
    'This page belongs to no site (its site keeps it in a sandbox), so the card could not name one: ask your user to type the value there.',
  secret:
    'That field holds a password the vault filled (or a password field): it is not read into another card.',
  // Gets the names of fields and never their values. With `missing` as `['API_KEY']` it ends in
  // `Still empty: API_KEY.`, and with an empty list it tells that the user can save. The tool's
  // description quotes the same button label, so the two must change together.
  done: (field: string, name: string, missing: string[]) =>
    `filled ${field} on the ${name} card (you never see it). ${
      missing.length > 0
        ? `Still empty: ${missing.join(', ')}.`
        : 'Every field is filled: your user presses 보관함에 저장 on the card.'
    }`,
}

/**
 * `notFilled` and `done` both say that the password is in the vault, so they fit only once it has
 * been kept there. `undecided` comes before that: an approval counts for one exact request, hence
 * the advice to repeat the same username.
 */
export const NEW_PASSWORD_COPY = {
  undecided:
    'No approved card for exactly this (the person approves each new password; ask again with the same username).',
  sameField: 'confirmRef must be another field than ref.',
  // Sends the agent to `browser_fill_secret` and not back to this tool, which is not meant for a
  // username that the vault already keeps for the site.
  notFilled: (name: string, reason: string) =>
    `The new password is kept in the vault as ${name}, but it was not filled: ${reason} Fill it with browser_fill_secret { secret: "${name}", field: "password" }.`,
  // Repeats the vault name inside a ready call, so that the agent can sign in later without
  // looking it up. `confirmed` adds the words on the second field, which is optional because
  // `confirmRef` may be left out.
  done: (name: string, confirmed: boolean) =>
    `made a new password, kept it in the vault as ${name} (username and this site), and filled the password field${
      confirmed ? ' and its confirmation' : ''
    }. You never see it; sign in later with browser_fill_secret { secret: "${name}" }.`,
}
