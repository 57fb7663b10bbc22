// A small library for push messages: the shopper has allowed them, and a test may send one.
window.pushMessaging = {
  async connect({ apiKey, senderId, serviceWorker, onMessage }) {
    window.sendPush = onMessage;
    return [apiKey, senderId, new URL(serviceWorker.scope).pathname].join(' ');
  },
};
