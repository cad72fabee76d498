/** The frame may submit no forms, and the browser then keeps even the event from the script that waits for it. */
export const raiseSubmits = () =>
  addEventListener('click', (event) => {
    const button = event.target instanceof Element && event.target.closest('button, input')
    const isButton = button instanceof HTMLButtonElement || button instanceof HTMLInputElement
    if (event.defaultPrevented || !isButton || !/^(submit|image)$/.test(button.type)) return
    const { form } = button
    if (!form) return
    event.preventDefault()
    if (form.noValidate || button.formNoValidate || form.reportValidity())
      form.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter: button }))
  })
