import { inject } from '@angular/core';
import { StateService, TransitionService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { queryOf } from '../../frame/config/start-address';
import { HUB_DOMAIN, STATE_NAMES } from '../../frame/enums';
import { Events } from '../../frame/events';
import { onDevice } from '../../frame/kept';
import { hubRetailer } from '../../frame/mobile-data';
import { withoutSecrets } from '../../frame/routing/without-secrets';
import { HubService } from '../../frame/hub-service';

const { LOCAL_STORAGE_NAME: VISITED_KEY } = HUB_DOMAIN;
const VISIT_MS = 5000;

/**
 * Connects the shop to its hub, a portal for the shops of several retailers. If the hub shows this shop in a frame,
 * tells the hub which screen is open. The URL of such a frame contains `hubId`. If a URL with `hubId` is opened outside
 * a frame, opens the hub instead.
 */
export async function connectOrRedirectToHub(): Promise<void> {
  const hub = hubRetailer();
  const [config, events] = [inject(Config), inject(Events)];
  const [hubs, state, transitions] = [inject(HubService), inject(StateService), inject(TransitionService)];
  if (!hub) return;
  events.on('cart.lines.add', () => embedHubIframe(hub.domainName));
  // The URL with which the page was opened. Another screen may be open by now, because some require a login.
  let fromUrl = withoutSecrets(performance.getEntriesByType('navigation')[0]?.name ?? location.href);
  if (Number(queryOf(fromUrl).get('hubId')) !== hub.id) return;

  const { domainName } = await hubs.getData(hub.id);
  if (window.parent === window) {
    await config.waitForInit();
    const { id, name } = config.retailer ?? {};
    const { pathname, search } = new URL(fromUrl);
    const [path, query] = [pathname, search].map(encodeURIComponent);
    location.assign(`https://${domainName}/${id}/${encodeURIComponent(name ?? '')};path=${path}${query}`);
    return;
  }
  const postToHubParent = (message: { name: string } & Record<string, unknown>) =>
    window.parent.postMessage(message, location.port ? location.origin : `https://${domainName}`);
  const postTitle = (newValue: string, oldValue: string) =>
    postToHubParent({ name: 'retailerTitleChange', newValue, oldValue });
  const postScreen = () => {
    const toUrl = withoutSecrets(location.href);
    if (toUrl !== fromUrl) postToHubParent({ name: 'retailerPathChange', toUrl, fromUrl });
    fromUrl = toUrl;
    postToHubParent({ name: 'retailerStateChange', isHome: !!state.includes(STATE_NAMES.HOME) });
  };
  // Sends the current title and screen first, because they may have changed before the listeners below are added.
  postTitle(document.title, '');
  if (state.current.name) postScreen();
  events.on('metaTags.currentTitle.change', ({ value, oldValue }) => postTitle(value, oldValue));
  transitions.onSuccess({}, postScreen);
}

/**
 * Loads a page of the hub in a hidden frame, so that the hub can store that the shopper buys in this shop. Does nothing
 * on a device that has done so before.
 */
function embedHubIframe(hubDomain: string): void {
  if (!hubDomain || onDevice.getItem(VISITED_KEY)) return;
  const { origin, protocol, search } = location;
  const domain = queryOf(search).get('domain');
  const host = hubDomain.trim().replace(/^https?:\/\/(www\.)?|^www\./, '');
  const frame = Object.assign(document.createElement('iframe'), { id: 'child-hub-retailer', hidden: true });
  const query = new URLSearchParams({
    ...(domain && { domain: host }),
    childRetailer: domain ? `${origin}?domain=${domain}` : origin,
    date: String(Date.now()),
    blank: 'true',
    template: 'hub',
  });
  const [own = protocol] = hubDomain.trim().match(/^https?:/) ?? [];
  frame.src = `${domain ? origin : `${own}//www.${host.split('/')[0]}`}?${query}`;
  frame.onload = () =>
    setTimeout(() => {
      onDevice.setItem(VISITED_KEY, 'true');
      frame.remove();
    }, VISIT_MS);
  document.body.append(frame);
}
