import symbols from './symbols.svg' with { loader: 'text' };

document.body.insertAdjacentHTML('afterbegin', symbols);
