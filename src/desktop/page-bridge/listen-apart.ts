interface SocketListener {
  open: () => void
  message: (frame: ArrayBuffer) => void
  close: () => void
}

const call = Reflect.apply
// oxlint-disable-next-line typescript/unbound-method -- it is called with its event below
const dataOf = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')!.get!
// oxlint-disable-next-line typescript/unbound-method -- it is called with its port below
const post = MessagePort.prototype.postMessage

/**
 * Tells what happens on the socket without showing it to the page. While an event of the socket is handled, every
 * function of the page that runs finds the socket in `window.event`: only functions of the browser itself run then.
 * The listener is called a moment later, from the event of a port that leads nowhere else.
 */
export function listenApart(socket: WebSocket, listener: SocketListener): void {
  const { port1: outlet, port2: inlet } = new MessageChannel()
  socket.addEventListener('open', () => call(post, outlet, ['open']))
  socket.addEventListener('message', (event) => call(post, outlet, [call(dataOf, event, [])]))
  socket.addEventListener('close', () => call(post, outlet, ['close']))
  inlet.addEventListener('message', (event) => {
    const told = call(dataOf, event, []) as 'open' | 'close' | ArrayBuffer
    if (told === 'open' || told === 'close') listener[told]()
    else listener.message(told)
  })
  inlet.start()
}
