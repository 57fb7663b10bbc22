// Stands in for the script of a maps service. Contains only what the app uses, and draws made-up streets.
(() => {
  const params = new URL(document.currentScript.src).searchParams;
  const languageId = { iw: 1, en: 2, es: 3, ru: 4, fr: 5, ar: 6 }[params.get('language')] ?? 2;
  const ask = async (path, query) => {
    const search = new URLSearchParams({ ...query, languageId, appId: 3 });
    const answer = await fetch(`/v2/google-maps/${path}?${search}`);
    if (!answer.ok) throw new Error(answer.statusText);
    // Some back ends leave out empty lists.
    return (await answer.json()).results ?? [];
  };

  class Position {
    constructor(lat, lng) {
      this.lat = () => lat;
      this.lng = () => lng;
    }
  }
  /** Returns a position as a plain record. The app passes positions as records or as `Position`. */
  const plain = ({ lat, lng }) => (typeof lat === 'function' ? { lat: lat(), lng: lng() } : { lat, lng });

  const toPlace = ({ geometry, ...result }) => ({
    ...result,
    geometry: { location: new Position(geometry.location.lat, geometry.location.lng) },
  });

  class Thing {
    handlers = {};
    addListener(name, handler) {
      (this.handlers[name] ??= new Set()).add(handler);
      return { remove: () => this.handlers[name].delete(handler) };
    }
    tell(name, at) {
      const event = at && { latLng: new Position(at.lat, at.lng) };
      for (const handler of this.handlers[name] ?? []) handler(event);
    }
  }

  class LatLngBounds {
    corners = [];
    constructor(...corners) {
      for (const corner of corners) if (corner) this.extend(corner);
    }
    extend(position) {
      this.corners.push(plain(position));
      return this;
    }
    union(other) {
      other.corners.forEach(corner => this.extend(corner));
      return this;
    }
    get center() {
      const middle = all => (Math.min(...all) + Math.max(...all)) / 2;
      return { lat: middle(this.corners.map(({ lat }) => lat)), lng: middle(this.corners.map(({ lng }) => lng)) };
    }
    get size() {
      const span = all => Math.max(...all) - Math.min(...all);
      return Math.max(span(this.corners.map(({ lat }) => lat)), span(this.corners.map(({ lng }) => lng)), 0.002);
    }
  }

  const streets = `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><path fill="#ecebe4" d="M0 0h256v256H0z"/>
    <path fill="#cfe6c6" d="M150 34h74v58h-74z"/><path fill="#dcd9cf" d="M22 30h44v26H22zM86 30h36v50H86zM22 74h44v44H22zM86 98h36v22H86zM150 112h34v40h-34zM200 112h36v40h-36zM22 150h100v30H22zM22 198h46v34H22zM86 198h36v34H86zM150 176h86v56h-86z"/>
    <path stroke="#fff" fill="none" d="M0 16h256M0 134h256M136 0v256M0 190h128M76 0v128M136 104h120" stroke-width="9"/>
    <path stroke="#f7d675" fill="none" d="M8 0v256" stroke-width="12"/></svg>`;

  const place = (parent, style, content = '') => {
    const element = document.createElement('div');
    element.style.cssText = `position: absolute; ${style}`;
    element.innerHTML = content;
    parent.append(element);
    return element;
  };

  /** Calls `move` while the element is dragged, and `end` when the finger or mouse button is released. */
  const drag = (element, move, end) =>
    element.addEventListener('pointerdown', start => {
      start.stopPropagation();
      element.setPointerCapture(start.pointerId);
      let last = start;
      let moved = false;
      const onMove = event => {
        moved ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) > 4;
        if (moved) move(event.clientX - last.clientX, event.clientY - last.clientY);
        last = event;
      };
      element.addEventListener('pointermove', onMove);
      element.addEventListener(
        'pointerup',
        event => {
          element.removeEventListener('pointermove', onMove);
          end(moved, event);
        },
        { once: true },
      );
    });

  class Map extends Thing {
    things = new Set();
    constructor(element, { center = { lat: 0, lng: 0 }, zoom = 7 }) {
      super();
      element.replaceChildren();
      Object.assign(element.style, { position: 'relative', overflow: 'hidden', direction: 'ltr', touchAction: 'none' });
      const picture = `url("data:image/svg+xml,${encodeURIComponent(streets)}")`;
      this.ground = place(element, `inset: 0; cursor: grab; background: ${picture.replace(/"/g, "'")}`);
      this.element = element;
      this.controls = Array.from({ length: 13 }, (_, corner) => ({ push: each => this.addControl(each, corner) }));
      const button = `width: 40px; height: 40px; font: 24px/36px sans-serif; text-align: center; background: #fff; border: 0`;
      const box = place(element, 'right: 10px; bottom: 24px; z-index: 3; box-shadow: 0 1px 4px #0004');
      box.innerHTML = `<button type="button" aria-label="Zoom in" style="display: block; ${button}">+</button>
        <button type="button" aria-label="Zoom out" style="display: block; ${button}">−</button>`;
      [...box.children].forEach((each, index) => (each.onclick = () => this.setZoom(this.zoom + 1 - 2 * index)));
      this.center = plain(center);
      this.zoom = zoom;
      drag(
        this.ground,
        (x, y) => this.setCenter(this.toPosition(element.clientWidth / 2 - x, element.clientHeight / 2 - y)),
        (moved, event) => {
          const { left, top } = element.getBoundingClientRect();
          if (!moved) this.tell('click', this.toPosition(event.clientX - left, event.clientY - top));
        },
      );
      new ResizeObserver(() => this.draw()).observe(element);
      setTimeout(() => this.tell('idle'));
    }
    addControl(element, corner) {
      const style = { 1: 'top: 10px; left: 10px', 2: 'top: 10px; left: 40%', 4: 'top: 30%; left: 10px' }[corner];
      place(this.element, `${style}; z-index: 3`).append(element);
    }
    get scale() {
      return (256 * 2 ** this.zoom) / 360;
    }
    toPixel({ lat, lng }) {
      const { clientWidth, clientHeight } = this.element;
      const x = clientWidth / 2 + (lng - this.center.lng) * this.scale;
      return [x, clientHeight / 2 - (lat - this.center.lat) * this.scale * 1.18];
    }
    toPosition(x, y) {
      const { clientWidth, clientHeight } = this.element;
      const lng = this.center.lng + (x - clientWidth / 2) / this.scale;
      return { lat: this.center.lat - (y - clientHeight / 2) / this.scale / 1.18, lng };
    }
    setCenter(position) {
      this.center = plain(position);
      this.draw();
    }
    setZoom(zoom) {
      this.zoom = Math.min(Math.max(zoom, 3), 20);
      this.draw();
    }
    getBounds() {
      const { clientWidth, clientHeight } = this.element;
      return new LatLngBounds(this.toPosition(0, clientHeight), this.toPosition(clientWidth, 0));
    }
    fitBounds(bounds) {
      this.center = bounds.center;
      this.setZoom(Math.floor(Math.log2((this.element.clientWidth / bounds.size) * (360 / 256))));
    }
    draw() {
      const [x, y] = this.toPixel({ lat: 32, lng: 34.7 });
      this.ground.style.backgroundPosition = `${x % 256}px ${y % 256}px`;
      for (const each of this.things) each.draw();
      this.tell('bounds_changed');
    }
  }

  const pin = icon => (icon ? `<img src="${encodeURI(icon)}" alt="" width="32" height="32">` : pinShape);
  const pinShape = `<svg width="32" height="42" viewBox="0 0 32 42"><path fill="#d93025" stroke="#fff" stroke-width="2"
    d="M16 41C14 32 2 27 2 15a14 14 0 0 1 28 0c0 12-12 17-14 26z"/><circle cx="16" cy="15" r="5" fill="#fff"/></svg>`;

  class Marker extends Thing {
    constructor({ map, position, draggable, icon, title = '' }) {
      super();
      this.element = place(
        map.element,
        'z-index: 2; translate: -50% -100%; cursor: pointer; touch-action: none',
        pin(icon),
      );
      Object.assign(this.element, { title, className: 'map-pin' });
      this.map = map;
      this.position = plain(position);
      map.things.add(this);
      this.draw();
      drag(
        this.element,
        (x, y) => {
          const [left, top] = map.toPixel(this.position);
          if (draggable) this.setPosition(map.toPosition(left + x, top + y));
        },
        moved => this.tell(moved ? 'dragend' : 'click', this.position),
      );
    }
    draw() {
      const [x, y] = this.map.toPixel(this.position);
      Object.assign(this.element.style, { left: `${x}px`, top: `${y}px` });
      this.window?.draw();
    }
    getPosition() {
      return new Position(this.position.lat, this.position.lng);
    }
    setPosition(position) {
      this.position = plain(position);
      this.draw();
    }
    setVisible(visible) {
      this.element.hidden = !visible;
    }
  }

  class InfoWindow {
    content = '';
    constructor({ content = '' } = {}) {
      this.content = content;
    }
    setContent(content) {
      this.content = content;
      if (this.element) this.element.replaceChildren(content);
    }
    open(map, marker) {
      const style = 'z-index: 2; translate: -50% calc(-100% - 50px); padding: 12px; max-width: 240px; background: #fff';
      this.element ??= place(map.element, `${style}; border-radius: 8px; box-shadow: 0 2px 8px #0004`);
      this.setContent(this.content);
      this.marker = marker;
      marker.window = this;
      this.draw();
    }
    draw() {
      const { left, top } = this.marker.element.style;
      Object.assign(this.element.style, { left, top });
    }
  }

  class Geocoder {
    async geocode({ location, placeId, address }, done) {
      const query = location ? plain(location) : placeId ? { googlePlaceId: placeId } : { address };
      const results = await ask('address', query).catch(() => undefined);
      if (results) done(results.map(toPlace), results.length ? 'OK' : 'ZERO_RESULTS');
      else done(null, 'ERROR');
    }
  }

  class Polygon extends Thing {
    constructor({ paths, ...options }) {
      super();
      this.path = paths.map(plain);
      this.options = options;
    }
    getPath() {
      return { forEach: each => this.path.forEach(({ lat, lng }) => each(new Position(lat, lng))) };
    }
    setMap(map) {
      this.map?.things.delete(this);
      this.element?.remove();
      this.map = map;
      if (!map) return;
      map.things.add(this);
      this.element = place(
        map.element,
        'inset: 0; z-index: 1; pointer-events: none',
        '<svg width="100%" height="100%"><path/></svg>',
      );
      this.shape = this.element.querySelector('path');
      this.shape.style.cssText = 'pointer-events: auto; cursor: pointer';
      this.shape.addEventListener('click', () => this.tell('click', this.path[0]));
      this.draw();
    }
    setOptions(options) {
      Object.assign(this.options, options);
      this.draw();
    }
    draw() {
      const { strokeColor, strokeOpacity, strokeWeight, fillColor, fillOpacity } = this.options;
      const d = `M${this.path.map(each => this.map.toPixel(each).join(' ')).join('L')}Z`;
      const look = { d, stroke: strokeColor, 'stroke-opacity': strokeOpacity, 'stroke-width': strokeWeight };
      for (const [name, value] of Object.entries({ ...look, fill: fillColor, 'fill-opacity': fillOpacity })) {
        if (value !== undefined) this.shape.setAttribute(name, value);
      }
    }
  }

  /**
   * Adds a button to draw a polygon. Taps on the map set the corners, and a second tap on the button ends the polygon.
   */
  class DrawingManager extends Thing {
    constructor({ drawingControlOptions }) {
      super();
      this.modes = drawingControlOptions.drawingModes;
    }
    setMap(map) {
      for (const mode of this.modes) {
        const button = Object.assign(document.createElement('button'), { type: 'button', textContent: `Draw ${mode}` });
        let corners;
        map.addListener('click', ({ latLng }) => corners?.push(plain(latLng)));
        button.onclick = () => {
          if (corners?.length > 2) {
            const polygon = new Polygon({ paths: corners });
            polygon.setMap(map);
            for (const handler of this.handlers[`${mode}complete`] ?? []) handler(polygon);
          }
          corners = corners ? undefined : [];
        };
        map.controls[2].push(button);
      }
    }
  }

  let routes = [];
  class DirectionsService {
    /** Allows five routes a second, because the real service has such a limit, too. */
    route({ origin, destination }, done) {
      routes = routes.filter(time => time > Date.now() - 1000);
      if (routes.length >= 5) return void setTimeout(() => done(null, 'OVER_QUERY_LIMIT'));
      routes.push(Date.now());
      const [from, to] = [plain(origin), plain(destination)];
      const value = Math.round(Math.hypot(from.lat - to.lat, (from.lng - to.lng) * 0.85) * 111_000 * 1.3);
      const distance = { value, text: value < 1000 ? `${value} m` : `${(value / 1000).toFixed(1)} km` };
      setTimeout(() => done({ routes: [{ legs: [{ distance }] }] }, 'OK'), 40);
    }
  }

  /** Shows suggestions for places below an input. */
  class Search extends Thing {
    constructor(input, changed) {
      super();
      const list = place(document.body, 'z-index: 3000; background: #fff; box-shadow: 0 2px 8px #0004');
      list.className = 'pac-container';
      list.setAttribute('role', 'listbox');
      input.addEventListener('input', async () => {
        const text = input.value;
        const found = text ? await ask('auto-complete', { address: text, types: 'geocode' }).catch(() => []) : [];
        if (text !== input.value) return;
        const { left, bottom, width } = input.getBoundingClientRect();
        Object.assign(list.style, { left: `${left}px`, top: `${bottom + scrollY}px`, width: `${width}px` });
        list.replaceChildren(
          ...found.map(({ description, place_id }) => {
            const row = document.createElement('div');
            row.textContent = description;
            row.setAttribute('role', 'option');
            row.style.cssText = 'padding: 12px; cursor: pointer; border-top: 1px solid #eee';
            row.onmousedown = async event => {
              event.preventDefault();
              input.value = description;
              list.replaceChildren();
              changed(toPlace((await ask('address', { googlePlaceId: place_id }))[0]));
            };
            return row;
          }),
        );
      });
      input.addEventListener('blur', () => list.replaceChildren());
    }
    setBounds() {}
  }

  class Autocomplete extends Search {
    constructor(input) {
      super(input, found => {
        this.found = found;
        this.tell('place_changed');
      });
    }
    getPlace() {
      return this.found;
    }
  }

  class SearchBox extends Search {
    constructor(input) {
      super(input, found => {
        this.found = [found];
        this.tell('places_changed');
      });
    }
    getPlaces() {
      return this.found;
    }
  }

  window.google = {
    maps: {
      Map,
      Marker,
      InfoWindow,
      Geocoder,
      DirectionsService,
      LatLng: Position,
      LatLngBounds,
      Polygon,
      places: { Autocomplete, SearchBox },
      drawing: { DrawingManager },
      ControlPosition: { TOP_LEFT: 1, TOP_CENTER: 2, LEFT_CENTER: 4 },
    },
  };
  const [owner, name] = params.get('callback').split('.');
  window[owner][name]();
})();
