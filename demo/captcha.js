// Stands in for a captcha provider: a check box that calls back at once.
(() => {
  const { searchParams } = new URL(document.currentScript.src);
  const boxes = [];
  const texts = {
    he: 'אני לא רובוט',
    es: 'No soy un robot',
    ru: 'Я не робот',
    fr: 'Je ne suis pas un robot',
    ar: 'أنا لست روبوتًا',
  };
  window.grecaptcha = {
    reset(id) {
      boxes[id].checked = false;
    },
    render(holder, { callback, hl }) {
      const label = document.createElement('label');
      label.className = 'check';
      label.style.cssText = 'padding: 16px; border: 1px solid #dfe4e1; border-radius: 4px; background: #fafafa';
      const box = Object.assign(document.createElement('input'), { type: 'checkbox' });
      box.onchange = () => callback(box.checked ? 'a person' : '');
      label.append(box, texts[hl] ?? 'I’m not a robot');
      holder.append(label);
      return boxes.push(box) - 1;
    },
  };
  window[searchParams.get('onload')]();
})();
