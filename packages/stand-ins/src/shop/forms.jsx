// The shop's forms, as its pages load them. React keeps what was typed, so a fill that it does not notice is lost.
import { useState } from 'react'
import { createRoot } from 'react-dom/client'

/**
 * Returns props to spread onto an input or select. The `name` is what the browser submits, and the
 * value follows the state, which changes only through `onChange`.
 */
const useField = (name, first = '') => {
  const [value, setValue] = useState(first)
  return { name, value, onChange: (event) => setValue(event.target.value) }
}

/**
 * The submit button depends on the state, not on the DOM: it stays disabled until React has seen a
 * change in both fields. The second button has type "button" so that showing the password does not
 * submit the form.
 */
function SignIn() {
  const username = useField('username')
  const password = useField('password')
  const [shown, setShown] = useState(false)
  return (
    <form method="post" action="/login">
      <h2>로그인</h2>
      <label>
        아이디 <input {...username} type="text" autoComplete="username" />
      </label>
      <label>
        비밀번호 <input {...password} type={shown ? 'text' : 'password'} autoComplete="current-password" />
      </label>
      <button type="submit" disabled={!username.value || !password.value}>
        로그인
      </button>
      <button type="button" aria-pressed={shown} onClick={() => setShown(!shown)}>
        비밀번호 보기
      </button>
    </form>
  )
}

function Order() {
  const item = useField('item', 'flour')
  const count = useField('count', '1')
  const note = useField('note')
  // A confirmed dialog ends the expression at `||` and the browser posts the form itself; a
  // declined one runs `preventDefault`, so no request is sent.
  const ask = (event) => confirm(`${count.value}개를 주문할까요?`) || event.preventDefault()
  return (
    <form method="post" action="/order" onSubmit={ask}>
      <h2>주문</h2>
      <select {...item} aria-label="재료">
        <option value="flour">밀가루</option>
        <option value="butter">버터</option>
      </select>
      <label>
        수량 <input {...count} type="number" min="1" />
      </label>
      <label>
        요청 사항 <input {...note} type="text" />
      </label>
      <button type="submit">주문하기</button>
    </form>
  )
}

// Every page loads the same script, so a form is rendered only where its placeholder exists. A
// page with neither id is left as it is.
for (const [id, Form] of Object.entries({ 'sign-in': SignIn, order: Order })) {
  const place = document.getElementById(id)
  if (place) createRoot(place).render(<Form />)
}
