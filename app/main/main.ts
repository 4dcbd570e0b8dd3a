document.title = 'Varnel Tarvix';
