// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/** The registrable domain of a host, by a short rule instead of the list of public suffixes. */
export function siteOf(host) {
  if (/^[\d.]+$|:/.test(host)) return host
  const secondLevel =
    /\.(?:co|com|or|ne|net|org|ac|go|gov|edu|re|pe|ltd|plc|nhs|gen|biz|info|nom|sch|mil)\.[a-z]{2}$/
  return host
    .split('.')
    .slice(secondLevel.test(host) ? -3 : -2)
    .join('.')
}

/** Whether the page shows a sign-in form, which is known by its secret field. */
export function formShown(isSecret, findAll) {
  return findAll('input').some((field) => isSecret(field) && field.getClientRects().length > 0)
}

/**
 * The login that the person typed into a form, or into the document when there is no form. A username without a
 * password is the first of two steps.
 */
export function readSignIn(form, isSecret, findAll) {
  const inputs = findAll('input').filter((field) => !form || field.form === form)
  const isRecorded = (map, field) =>
    Object.hasOwn(globalThis, map) && globalThis[map].get(field) === field.value
  const wasTyped = (field) => isRecorded('__pmxTyped', field)
  const hints = (field) => (field.getAttribute('autocomplete') ?? '').toLowerCase()
  const hintsUsername = (field) => /(?:^|\s)(?:username|email)(?:\s|$)/.test(hints(field))
  const secrets = inputs.filter(isSecret)
  // A password field that shows its text looks like a text field, but holds no username.
  const usernameFields = inputs.filter(
    (field) =>
      !field.disabled &&
      !secrets.includes(field) &&
      field.value.trim() &&
      (['text', 'email'].includes(field.type) || hintsUsername(field)),
  )

  if (secrets.length === 0) {
    const isNamedLikeUsername = (field) =>
      /user|login|email|account|ident/i.test(`${hints(field)} ${field.name} ${field.id}`)
    const firstStepFields = usernameFields.filter(
      (field) => wasTyped(field) && (field.type === 'email' || isNamedLikeUsername(field)),
    )
    return firstStepFields.length === 1 ? { username: firstStepFields[0].value.trim(), password: '' } : null
  }

  const passwords = secrets.filter((field) => !field.disabled && field.value && wasTyped(field))
  if (new Set(passwords.map(({ value }) => value)).size !== 1) return null
  if (passwords.every((field) => isRecorded('__pmxFilledValues', field))) return null
  const [field] = passwords
  const before = usernameFields.filter((other) => inputs.indexOf(other) < inputs.indexOf(field))
  // Prefer a field before the password: sign-up forms often ask for a contact address after it.
  const user =
    usernameFields.find((other) => /(?:^|\s)username(?:\s|$)/.test(hints(other))) ??
    before.find(hintsUsername) ??
    before.at(-1) ??
    usernameFields.find(hintsUsername)
  return { username: user?.value.trim() ?? '', password: field.value, field }
}

/** Watches whether the page's own site answers a request that is started at `since` or later. */
export function watchAnswers(since, siteOf) {
  const isAnswer = ({ initiatorType, startTime, name }) =>
    ['fetch', 'xmlhttprequest'].includes(initiatorType) &&
    startTime >= since &&
    siteOf(URL.parse(name)?.hostname ?? '') === siteOf(location.hostname)
  let seen = false
  const recordAnswer = (entries) => {
    seen ||= entries.some(isAnswer)
  }
  // `getEntriesByType` holds a limited number of requests; the observer gets all.
  const observer = new PerformanceObserver((list) => recordAnswer(list.getEntries()))
  observer.observe({ type: 'resource' })
  return {
    seen() {
      recordAnswer([...observer.takeRecords(), ...performance.getEntriesByType('resource')])
      return seen
    },
    stop: () => observer.disconnect(),
  }
}

/**
 * Resolves with the login when the person has sent a sign-in, or with null when the page is left before. Returns null
 * for a page that cannot be watched, and "busy" if another call watches already. It runs in the vault's script world,
 * which the page cannot reach.
 */
export function watchSignIn({ read, formShown, watchAnswers, findAll }) {
  const WATCH_MS = 10_000
  const POLL_MS = 250
  const SAME_PRESS_MS = 1000
  /** Includes links that lead nowhere, which many pages use as buttons. */
  const BUTTONS = `button, input:is([type=submit], [type=image], [type=button]), [role=button],
    a:is(:not([href]), [href^="#"], [href^="javascript:" i])`

  // A sandboxed page has the origin "null", whatever its address is.
  if (window.top !== window || !self.origin.startsWith('https:')) return null
  // Not `globalThis.__pmxTyped`, which also finds an element with that id.
  if (!Object.hasOwn(globalThis, '__pmxTyped')) {
    const typed = new WeakMap()
    globalThis.__pmxTyped = typed
    // Remembers the password fields: a field changes its type when the person makes its text visible.
    const masked = new WeakSet()
    globalThis.__pmxMasked = masked
    const recordTyped = (event) => {
      const [field] = event.composedPath()
      if (event.isTrusted) typed.set(field, field.value)
      if (field.type === 'password') masked.add(field)
    }
    addEventListener('input', recordTyped, true)
    const recordMasked = () => {
      for (const field of findAll('input[type=password]')) masked.add(field)
    }
    addEventListener('click', recordMasked, true)
  }
  if (globalThis.__pmxCaptureOn === true) return 'busy'
  globalThis.__pmxCaptureOn = true

  return new Promise((resolve) => {
    const listening = new AbortController()
    const on = (target, type, run) =>
      target.addEventListener(type, (event) => event.isTrusted && run(event), {
        capture: true,
        signal: listening.signal,
      })
    const afterListeners = (run) => setTimeout(() => listening.signal.aborted || run())

    /** The last press of a button or of Enter. It may turn out to be a sign-in by the page's own script. */
    let watchedPress = null
    const stopWatching = () => {
      clearInterval(watchedPress?.timer)
      watchedPress?.answers.stop()
      watchedPress = null
    }
    const finish = (answer) => {
      stopWatching()
      listening.abort()
      globalThis.__pmxCaptureOn = false
      resolve(answer)
    }
    const report = (how, { username, password }) => finish({ origin: self.origin, how, username, password })
    const isExpired = ({ at }) => performance.now() - at > WATCH_MS

    /** Reports a sign-in without a page load: the form is gone, and the site has answered a request since the press. */
    const poll = () => {
      const { login, address, answers } = watchedPress
      if (isExpired(watchedPress)) return stopWatching()
      const hasLeftForm = login.field.getClientRects().length === 0 || location.href !== address
      if (hasLeftForm && !formShown() && answers.seen()) report('spa', login)
    }
    /**
     * Watches a press that may have sent a sign-in. A username alone is the first of two steps: it is reported at once,
     * unless a sign-in is already being watched.
     */
    const watchPress = (login, at = performance.now(), address = location.href) => {
      if (!login) return
      if (!login.password) return watchedPress || report('username', login)
      const isSamePress =
        watchedPress?.login.password === login.password &&
        !watchedPress.otherPress &&
        at - watchedPress.at <= SAME_PRESS_MS
      if (isSamePress) return
      stopWatching()
      watchedPress = {
        login,
        at,
        address,
        otherPress: false, // set by the next click or key, wherever it is
        answers: watchAnswers(at),
        timer: setInterval(poll, POLL_MS),
      }
    }

    on(document, 'click', (event) => {
      if (watchedPress) watchedPress.otherPress = true
      const [target] = event.composedPath()
      const button = target.closest?.(BUTTONS)
      if (button) watchPress(read(button.form ?? button.closest('form')))
    })
    on(document, 'keydown', (event) => {
      if (watchedPress) watchedPress.otherPress = true
      const [target] = event.composedPath()
      if (event.key === 'Enter' && target.localName === 'input') watchPress(read(target.form))
    })
    on(document, 'submit', (event) => {
      const login = navigator.userActivation.isActive && read(event.target)
      if (!login) return
      const [at, address] = [performance.now(), location.href]
      afterListeners(() => {
        if (!login.password) report('username', login)
        else if (event.defaultPrevented) watchPress(login, at, address)
        else report('submit', login)
      })
    })
    on(navigation, 'navigate', (event) => {
      const press = watchedPress
      if (!press || isExpired(press)) return
      const { formData, userInitiated, hashChange, destination, canIntercept } = event
      const isSignIn = formData
        ? [...formData.values()].includes(press.login.password)
        : !userInitiated &&
          !hashChange &&
          !destination.sameDocument &&
          !press.otherPress &&
          press.answers.seen()
      if (!isSignIn) return
      afterListeners(() => {
        const takenOver = !formData && canIntercept && (watchedPress !== press || navigation.transition)
        if (!event.defaultPrevented && !takenOver) report('submit', press.login)
      })
    })
    // End the watch: when the page is restored from the history, the application no longer waits for this script.
    on(window, 'pagehide', () => finish(null))
  })
}
