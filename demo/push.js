// Stands in for a library for push messages. The shopper has allowed them, and tests send one with `sendPush()`.
window.pushMessaging = {
  async connect({ apiKey, senderId, serviceWorker, onMessage }) {
    window.sendPush = onMessage;
    return [apiKey, senderId, new URL(serviceWorker.scope).pathname].join(' ');
  },
};
