import type { Channel, ContactUsPageDesign } from '../../src/app/frame/config/contact-us-design.ts';
import { GREEN, PICTURES } from './pictures.ts';

const line = (value: string, color = '#1d2320') => ({ able: true, value, color });

const channel = (icon: string, url: string, english: string, spanish: string) => {
  const own = (value: string): Channel => ({
    logo: `${PICTURES}/icons/${icon}.svg`,
    backgroundColor: '#ffffff',
    title: { value, color: GREEN },
    url,
  });
  return { en: own(english), es: own(spanish) };
};

const form = (title: string, name: string, email: string, message: string, sent: string, thanks: string) => ({
  isUseBackgroundColor: true,
  backgroundColor: '#ffffff',
  title: line(title),
  selection: {
    components: [
      { name: 'fullName', value: name, is_mandatory: true },
      { name: 'email', value: email, is_mandatory: true },
      { name: 'message', value: message, is_mandatory: true },
    ],
  },
  icon: `${PICTURES}/icons/love-letter.svg`,
  messageSendTitle: line(sent),
  messageSendSubtitle: line(thanks),
});

/** Returns the contact page in the retailer's own design. */
export const contactPage = (phone: string, email: string): ContactUsPageDesign => ({
  layout: [
    { type: 'main-text', able: true, sort: 1 },
    { type: 'communications-types', able: true, sort: 2 },
    { type: 'leave-a-message', able: true, sort: 3 },
  ],
  background: { mobile: { color: `${GREEN}1a` } },
  'main-text': {
    en: { title: line('Talk to us'), subtitle: line('Every day from seven to ten') },
    es: { title: line('Habla con nosotros'), subtitle: line('Todos los días, de siete a diez') },
  },
  'communications-types': [
    channel('telephone-receiver', `tel:${phone}`, 'Call the store', 'Llamar a la tienda'),
    channel('round-pushpin', '/retailer/information', 'Find a store', 'Buscar una tienda'),
    channel('envelope', `mailto:${email}`, 'Write an email', 'Escribir un correo'),
  ],
  'leave-a-message': {
    en: form('Leave a message', 'Name', 'Email', 'Your message', 'It’s on its way', 'We answer within a day.'),
    es: form('Deja un mensaje', 'Nombre', 'Correo', 'Tu mensaje', 'Ya va en camino', 'Respondemos en un día.'),
  },
});
